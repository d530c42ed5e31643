import { AuxChannelTable } from "#common/render/table/AuxChannelTable.ts";
import type { VxtlPrimitiveProps } from "#common/tile/VxtlDocumentProps.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import { AuxChannel, AuxChannelData } from "#geometry/mesh/AuxChannel.ts";
import { PolyfaceAuxData } from "#geometry/mesh/PolyfaceAuxData.ts";
import { filterTriangles } from "#native/tiles/shapes/filterTriangles.ts";
import { measurePoints } from "#native/tiles/shapes/measurePoints.ts";
import { placePoint } from "#native/tiles/shapes/meshShapes.ts";
import {
  type Matrix3x4,
  type Shape,
  type ShapeAnalysis,
  toTransform,
  transformPoints,
} from "#native/tiles/shapes/Shape.ts";
import type { BinaryBody } from "./BinaryBody.ts";
import { type BodyEdges, maxTableSize, TileMesh } from "./TileMesh.ts";

/** A mesh with results of an analysis. It has tables of its own, as no other mesh has the same channels. */
export interface AnalyzedMesh {
  readonly shape: Shape;
  /** From the shape's coordinates to those of the tile. */
  readonly matrix: Matrix3x4;
  readonly color: number;
  readonly feature: number;
  readonly edges: BodyEdges;
}

/**
 * The triangles whose middles lie in a tile, whole: results can't be cut. Each is in one tile of a level.
 * @param matrix from the shape's coordinates to the tree's
 */
export function pickTriangles(shape: Shape, matrix: Matrix3x4, { low, high }: Range3d): Shape {
  const { points, triangles } = shape;
  return filterTriangles(shape, (start) => {
    const corners = triangles.subarray(start, start + 3);
    const [a, b, c] = Array.from(corners, (corner) => placePoint(points, corner, matrix));
    const [x, y, z] = [(a.x + b.x + c.x) / 3, (a.y + b.y + c.y) / 3, (a.z + b.z + c.z) / 3];
    return x >= low.x && x < high.x && y >= low.y && y < high.y && z >= low.z && z < high.z;
  });
}

export function writeAnalyzedMesh(
  { shape, matrix, color, feature, edges }: AnalyzedMesh,
  wantsEdges: boolean,
  body: BinaryBody,
  material: string,
): VxtlPrimitiveProps {
  const { points, analysis } = shape;
  const vertexCount = points.length / 3;
  const { low, high } = measurePoints(transformPoints(points, matrix));
  const scale = (size: number) => (size > 0 ? 65535 / size : 1);
  const mesh = new TileMesh(
    { origin: [low.x, low.y, low.z], scale: [scale(high.x - low.x), scale(high.y - low.y), scale(high.z - low.z)] },
    wantsEdges,
  );
  mesh.addShape(shape, matrix, color, feature, edges);
  const primitive = mesh.toProps(body, material, "mesh");
  const channels = analysis && placeChannels(analysis, matrix);
  const table = channels && AuxChannelTable.fromChannels(channels, vertexCount, maxTableSize);
  if (!table || primitive.type !== "mesh") return primitive;
  const { data, ...auxChannels } = table;
  return { ...primitive, auxChannels: { ...auxChannels, bufferView: body.add(data) } };
}

/** The channels with a value for each vertex, in the coordinates of the tile. */
function placeChannels({ channels, indexOfVertex }: ShapeAnalysis, matrix: Matrix3x4): readonly AuxChannel[] {
  const ofVertices = channels.map(({ data, dataType, name, inputName }) => {
    const size = AuxChannel.entriesPerValue(dataType);
    const pick = (values: readonly number[]) =>
      Array.from(indexOfVertex, (index) => values.slice(size * index, size * index + size)).flat();
    const picked = data.map(({ input, values }) => new AuxChannelData(input, pick(values)));
    return new AuxChannel(picked, dataType, name, inputName);
  });
  const auxData = new PolyfaceAuxData(ofVertices, []);
  return auxData.tryTransformInPlace(toTransform(matrix)) ? ofVertices : [];
}
