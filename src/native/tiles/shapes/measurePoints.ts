import { Range3d } from "#geometry/foundation/Range3d.ts";

/** The box around points of which x, y and z follow each other. */
export function measurePoints(points: Float64Array): Range3d {
  const range = new Range3d();
  for (let i = 0; i < points.length; i += 3) range.extendXYZ(points[i], points[i + 1], points[i + 2]);
  return range;
}
