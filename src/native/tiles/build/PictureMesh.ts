import { ColorIndex } from "#common/render/ColorIndex.ts";
import { FeatureIndex, FeatureIndexType } from "#common/render/FeatureIndex.ts";
import { QPoint3dList } from "#common/render/QPoint3d.ts";
import { encodeIndex } from "#common/render/table/VertexIndices.ts";
import { buildVertexTable } from "#common/render/table/VertexTable.ts";
import type { VxtlPrimitiveProps } from "#common/tile/VxtlDocumentProps.ts";
import type { XAndY, XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { BodyPicture } from "#native/tiles/bodies/Body.ts";
import { type Matrix3x4, type Shape, toTransform } from "#native/tiles/shapes/Shape.ts";
import type { BinaryBody } from "./BinaryBody.ts";
import { maxTableSize } from "./TileMesh.ts";

/** Surfaces that show parts of one picture. */
export class PictureMesh {
  private readonly points: XYAndZ[] = [];
  private readonly uvs: XAndY[] = [];
  private readonly features: number[] = [];
  private readonly triangles: number[] = [];

  /**
   * @param shape in the coordinates of the tile
   * @param toTile from the square that the picture fills to there
   */
  addShape({ points, triangles }: Shape, toTile: Matrix3x4, { isUpperRight }: BodyPicture, feature: number): void {
    const fromTile = toTransform(toTile).inverse();
    if (!fromTile) return;
    const first = this.points.length;
    for (let i = 0; i < points.length; i += 3) {
      const point = { x: points[i], y: points[i + 1], z: points[i + 2] };
      const { x: u, y: v } = fromTile.multiplyXYZ(point.x, point.y, point.z);
      this.points.push(point);
      this.uvs.push(isUpperRight ? { x: 1 - u, y: 1 - v } : { x: u, y: v });
      this.features.push(feature);
    }
    for (const index of triangles) this.triangles.push(first + index);
  }

  /** Writes the tables into the body. `undefined` without surfaces. */
  toProps(body: BinaryBody, material: string, color: number): VxtlPrimitiveProps | undefined {
    const colors = new ColorIndex();
    colors.initUniform(color);
    const features = new FeatureIndex();
    features.type = FeatureIndexType.NonUniform;
    features.featureIDs = Uint32Array.from(this.features);
    const points = QPoint3dList.fromPoints(this.points);
    const table = buildVertexTable({ points, uvs: this.uvs, colors, features }, maxTableSize);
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
