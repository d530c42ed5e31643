import { ColorIndex } from "#common/render/ColorIndex.ts";
import { FeatureIndex, FeatureIndexType } from "#common/render/FeatureIndex.ts";
import { OctEncodedNormal } from "#common/render/OctEncodedNormal.ts";
import { QPoint3dList } from "#common/render/QPoint3d.ts";
import { encodeIndex } from "#common/render/table/VertexIndices.ts";
import { buildVertexTable } from "#common/render/table/VertexTable.ts";
import type { VxtlPictureSourceProps, VxtlPrimitiveProps } from "#common/tile/VxtlDocumentProps.ts";
import type { XAndY, XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { BodyPicture } from "#native/tiles/bodies/Body.ts";
import { type Matrix3x4, type Shape, toTransform } from "#native/tiles/shapes/Shape.ts";
import type { BinaryBody } from "./BinaryBody.ts";
import { maxTableSize } from "./TileMesh.ts";

/** So that the table of any mesh keeps within `maxTableSize`. */
const maxVertices = 800_000;
/** Their indices have 16 bits. */
const maxPictures = 65_536;

/** Surfaces that each show a part of a picture. */
export class PictureMesh {
  private readonly points: XYAndZ[] = [];
  private readonly normals: number[] = [];
  private readonly uvs: XAndY[] = [];
  /** The index of the picture that each point shows. */
  private readonly pictureOfPoint: number[] = [];
  private readonly features: number[] = [];
  private readonly triangles: number[] = [];
  private readonly sources = new Map<string, { readonly index: number; readonly source: VxtlPictureSourceProps }>();

  /** Whether there is room for this many more points and another picture. */
  hasRoomFor(pointCount: number): boolean {
    return this.points.length + pointCount <= maxVertices && this.sources.size < maxPictures;
  }

  get pictures(): readonly VxtlPictureSourceProps[] {
    return Array.from(this.sources.values(), ({ source }) => source);
  }

  /**
   * @param shape in the coordinates of the tile
   * @param toTile from the square that the picture fills to there
   */
  addShape({ points, triangles }: Shape, toTile: Matrix3x4, picture: BodyPicture, feature: number): void {
    const fromTile = toTransform(toTile).inverse();
    if (!fromTile) return;
    const first = this.points.length;
    const index = this.indexOf(picture);
    const normal = OctEncodedNormal.encodeXYZ(toTile[2], toTile[6], toTile[10]);
    for (let i = 0; i < points.length; i += 3) {
      const point = { x: points[i], y: points[i + 1], z: points[i + 2] };
      const { x: u, y: v } = fromTile.multiplyXYZ(point.x, point.y, point.z);
      this.points.push(point);
      this.normals.push(normal);
      this.uvs.push(picture.isUpperRight ? { x: 1 - u, y: 1 - v } : { x: u, y: v });
      this.pictureOfPoint.push(index);
      this.features.push(feature);
    }
    for (const corner of triangles) this.triangles.push(first + corner);
  }

  private indexOf({ textureId, gradient }: BodyPicture): number {
    const name = textureId ?? JSON.stringify(gradient);
    let known = this.sources.get(name);
    if (!known) {
      known = { index: this.sources.size, source: { name, ...(gradient && { gradient }) } };
      this.sources.set(name, known);
    }
    return known.index;
  }

  /** Writes the tables into the body. `undefined` without surfaces. */
  toProps(body: BinaryBody, material: string, color: number): VxtlPrimitiveProps | undefined {
    const colors = new ColorIndex();
    colors.initUniform(color);
    const features = new FeatureIndex();
    features.type = FeatureIndexType.NonUniform;
    features.featureIDs = Uint32Array.from(this.features);
    const points = QPoint3dList.fromPoints(this.points);
    const { normals, uvs, pictureOfPoint: layers } = this;
    const table = buildVertexTable({ points, normals, uvs, layers, colors, features }, maxTableSize);
    if (!table?.uvParams) return undefined;
    const indices = new Uint8Array(3 * this.triangles.length);
    for (const [i, index] of this.triangles.entries()) encodeIndex(index, indices, 3 * i);
    const { low, high } = points.params.computeRange();
    const { origin, scale } = table.uvParams;
    const { data, numVertices: count, width, height, numRgbaPerVertex } = table;
    return {
      type: "mesh",
      material,
      surface: { type: "textured", indices: body.add(indices) },
      vertices: {
        ...{ bufferView: body.add(data), count, width, height, numRgbaPerVertex, uniformColor: color },
        range: [low.x, low.y, low.z, high.x, high.y, high.z],
        uvRange: [origin.x, origin.y, origin.x + 65535 / scale.x, origin.y + 65535 / scale.y],
      },
    };
  }
}
