import type { TriangleCells } from "#common/render/table/sortTriangles.ts";

/** This many indices of triangles out of view cost less than another draw. */
const maxGap = 1000;

/**
 * Returns what to draw of a sorted mesh for a view that shows a part of it: pairs of a first index and the one after the last.
 * @param toClip from the mesh to clip space, column after column
 */
export function findVisibleTriangles(
  { starts, boxes }: Omit<TriangleCells, "facings">,
  toClip: Float32Array,
): number[] {
  const stretches: number[] = [];
  for (let cell = 0; cell + 1 < starts.length; cell++) {
    if (starts[cell] === starts[cell + 1] || isOutOfView(boxes, 6 * cell, toClip)) continue;
    const last = stretches.length - 1;
    if (last > 0 && 3 * starts[cell] <= stretches[last] + maxGap) stretches[last] = 3 * starts[cell + 1];
    else stretches.push(3 * starts[cell], 3 * starts[cell + 1]);
  }
  return stretches;
}

/** Whether a box lies beyond one side of the view. */
export function isOutOfView(boxes: Float32Array, at: number, m: Float32Array): boolean {
  for (let row = 0; row < 2; row++) {
    // How far the corner that lies furthest inwards is within the one side, and within the other.
    let inLow = m[15] + m[12 + row];
    let inHigh = m[15] - m[12 + row];
    for (let axis = 0; axis < 3; axis++) {
      const low = boxes[at + axis];
      const high = boxes[at + 3 + axis];
      const w = m[4 * axis + 3];
      const across = m[4 * axis + row];
      inLow += Math.max((w + across) * low, (w + across) * high);
      inHigh += Math.max((w - across) * low, (w - across) * high);
    }
    if (inLow < 0 || inHigh < 0) return true;
  }
  return false;
}
