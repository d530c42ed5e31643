/*
 * Measures how far an element really reaches by drawing its bodies and taking in the points that
 * result. Its own bodies come first, then those of the parts it refers to, each part's matrix
 * chained onto the element's. Points are transformed one by one, which keeps the box tighter than
 * turning a finished box would.
 */
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { Body, StreamContent } from "#native/tiles/bodies/Body.ts";
import { tryToDraw } from "#native/tiles/bodies/secureBody.ts";
import { type Matrix3x4, multiplyMatrices } from "#native/tiles/shapes/Shape.ts";
import { listReferences } from "./listReferences.ts";
import type { TileElement } from "./TileElement.ts";

/** The box around what an element shows, in the tree's coordinates. */
export function measureContent(
  { content, matrix }: Pick<TileElement, "content" | "matrix">,
  tolerance: number,
  findPart: (part: string) => StreamContent | undefined,
): Range3d {
  const range = new Range3d();
  for (const body of content.bodies) extendByBody(range, body, matrix, tolerance);
  for (const part of listReferences(content.parts, findPart)) {
    const toTree = multiplyMatrices(matrix, part.matrix);
    for (const body of findPart(part.part)?.bodies ?? []) extendByBody(range, body, toTree, tolerance);
  }
  return range;
}

function extendByBody(range: Range3d, body: Body, toTree: Matrix3x4, tolerance: number): void {
  // A body that can't be drawn adds no points, so the others still count.
  const points = tryToDraw(body, tolerance)?.points ?? new Float64Array();
  const m = multiplyMatrices(toTree, body.matrix);
  for (let i = 0; i < points.length; i += 3) {
    const [x, y, z] = [points[i], points[i + 1], points[i + 2]];
    range.extendXYZ(
      m[0] * x + m[1] * y + m[2] * z + m[3],
      m[4] * x + m[5] * y + m[6] * z + m[7],
      m[8] * x + m[9] * y + m[10] * z + m[11],
    );
  }
}

/** A range that reaches beyond the given one on all sides, by a hundredth of its size. */
export function growRange(range: Range3d): Range3d {
  // A diagonal of 50 m gives a step of 0.5 m. Below 0.1 m the step stays at 1 mm, so that even
  // flat boxes gain some depth.
  const step = Math.max(range.diagonal().magnitude() / 100, 1e-3);
  const { low, high } = range;
  return new Range3d(low.x - step, low.y - step, low.z - step, high.x + step, high.y + step, high.z + step);
}
