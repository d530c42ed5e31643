import { VxtlEdgeVisibility } from "#common/tile/VxtlDocumentProps.ts";
import { Vector3d } from "#geometry/foundation/Point3d.ts";
import type { Matrix3x4, Shape } from "./Shape.ts";

/** The cosine of how much posts may lean. */
const uprightCosine = 0.95;
/** How far a bar's section reaches beyond its sides and its ridge, in parts of the height between these. */
const sectionMargin = 1 / 8;
const hiddenEdges = new Uint8Array(6).fill(VxtlEdgeVisibility.Hidden);

/** With an end at their start, and with one at their end. Bodies that are alike share their shapes. */
const coveredPosts = [new WeakMap<Shape, Shape>(), new WeakMap<Shape, Shape>()];

/** Whether an axis leads upwards or downwards in the coordinates to which a matrix leads. */
export function isUpright(m: Matrix3x4, x: number, y: number, z: number): boolean {
  const dx = m[0] * x + m[1] * y + m[2] * z;
  const dy = m[4] * x + m[5] * y + m[6] * z;
  const dz = m[8] * x + m[9] * y + m[10] * z;
  return dz * dz > uprightCosine ** 2 * (dx * dx + dy * dy + dz * dz);
}

/** In coordinates: three vertices at one end, and three at the other. */
const ridgeLength = 18;

/**
 * The same bar, with an end on top if it stands upright. It consists of strips along its axis, of which nothing would be seen
 * from exactly above. Strips that twist are seen from there as they are.
 * @param bar see `Shape.isBar`
 */
export function coverPost(bar: Shape, matrix: Matrix3x4): Shape {
  const { points } = bar;
  if (points.length < ridgeLength) return bar;
  const [x, y, z] = [points[9] - points[0], points[10] - points[1], points[11] - points[2]];
  if (!isUpright(matrix, x, y, z)) return bar;
  const top = matrix[8] * x + matrix[9] * y + matrix[10] * z > 0 ? 3 : 0;
  const known = coveredPosts[top === 0 ? 0 : 1];
  let covered = known.get(bar);
  if (!covered) {
    covered = addEnd(bar, top);
    known.set(bar, covered);
  }
  return covered;
}

/** @param top the first vertex of the end that gets a square */
function addEnd(bar: Shape, top: number): Shape {
  const { points, normals, normalOfVertex, triangles, edges } = bar;
  const pointAt = (vertex: number) => Vector3d.create(...points.subarray(3 * vertex, 3 * vertex + 3));
  const [left, ridge, right] = [top, top + 1, top + 2].map(pointAt);
  const rise = ridge.minus(left.interpolate(0.5, right));
  const corners = [
    left.plusScaled(rise, -sectionMargin),
    right.plusScaled(rise, -sectionMargin),
    right.plusScaled(rise, 1 + sectionMargin),
    left.plusScaled(rise, 1 + sectionMargin),
  ];
  const normal = right.minus(left).unitCrossProductWithDefault(rise, 0, 0, 1);
  // Counterclockwise as seen from outside.
  if (normal.dotProduct(left.minus(pointAt(3 - top))) < 0) {
    corners.reverse();
    normal.scale(-1, normal);
  }
  const first = points.length / 3;
  return {
    ...bar,
    points: Float64Array.of(...points, ...corners.flatMap((corner) => corner.toArray())),
    normals: Float64Array.of(...normals, ...normal.toArray()),
    normalOfVertex: Uint32Array.of(...normalOfVertex, ...corners.map(() => normals.length / 3)),
    triangles: Uint32Array.of(...triangles, first, first + 1, first + 2, first, first + 2, first + 3),
    edges: Uint8Array.of(...edges, ...hiddenEdges),
  };
}
