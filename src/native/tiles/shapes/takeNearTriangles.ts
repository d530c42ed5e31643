import { briefArrays } from "./ShortArrays.ts";
import type { Surface } from "./Surface.ts";

/**
 * The triangles of a surface that may reach into a box. Those that share a point with them come along: the normals and edges of
 * the others depend on them.
 * @param box low x, y, z, high x, y, z
 */
export function takeNearTriangles(surface: Surface, box: Float64Array): Surface {
  const { points, triangles, shownEdges, firstBareCorner = triangles.length } = surface;
  const isNearPoint = briefArrays.createBytes(points.length / 3);
  for (let i = 0; i < triangles.length; i += 3) {
    const a = triangles[i];
    const b = triangles[i + 1];
    const c = triangles[i + 2];
    if (reachesInto(points, 3 * a, 3 * b, 3 * c, box)) isNearPoint[a] = isNearPoint[b] = isNearPoint[c] = 1;
  }
  const taken = new Uint32Array(triangles.length);
  const takenEdges = shownEdges && new Uint8Array(triangles.length);
  let count = 0;
  let bareCount = 0;
  for (let i = 0; i < triangles.length; i += 3) {
    const a = triangles[i];
    const b = triangles[i + 1];
    const c = triangles[i + 2];
    if (isNearPoint[a] + isNearPoint[b] + isNearPoint[c] === 0) continue;
    if (takenEdges) {
      takenEdges[count] = shownEdges[i];
      takenEdges[count + 1] = shownEdges[i + 1];
      takenEdges[count + 2] = shownEdges[i + 2];
    }
    taken[count++] = a;
    taken[count++] = b;
    taken[count++] = c;
    if (i >= firstBareCorner) bareCount += 3;
  }
  return {
    ...surface,
    triangles: taken.subarray(0, count),
    shownEdges: takenEdges?.subarray(0, count),
    ...(bareCount > 0 && { firstBareCorner: count - bareCount }),
  };
}

/** Whether the box around a triangle meets another one. */
function reachesInto(points: Float64Array, a: number, b: number, c: number, box: Float64Array): boolean {
  for (let axis = 0; axis < 3; axis++) {
    const first = points[a + axis];
    const second = points[b + axis];
    const third = points[c + axis];
    const low = box[axis];
    const high = box[axis + 3];
    if ((first < low && second < low && third < low) || (first > high && second > high && third > high)) return false;
  }
  return true;
}
