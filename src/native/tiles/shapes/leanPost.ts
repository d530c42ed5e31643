import type { Matrix3x4, Shape } from "./Shape.ts";

/** The cosine of how much posts may lean. */
const uprightCosine = 0.95;
/** By so much of what a bar rises from its sides to its ridge, each end moves: then it covers its section, seen along the axis. */
const endShift = 0.49;

/** Bodies that are alike share their shapes. */
const leaning = new WeakMap<Shape, Shape>();

/** Whether an axis leads upwards or downwards in the coordinates to which a matrix leads. */
export function isUpright(m: Matrix3x4, x: number, y: number, z: number): boolean {
  const dx = m[0] * x + m[1] * y + m[2] * z;
  const dy = m[4] * x + m[5] * y + m[6] * z;
  const dz = m[8] * x + m[9] * y + m[10] * z;
  return dz * dz > uprightCosine ** 2 * (dx * dx + dy * dy + dz * dz);
}

/**
 * The same bar, leaning by its own thickness if it stands upright. It consists of strips along its axis, of which nothing would be
 * seen from exactly above.
 * @param bar see `Shape.isBar`; the first half of its vertices are at one end
 */
export function leanPost(bar: Shape, matrix: Matrix3x4): Shape {
  const { points } = bar;
  if (!isUpright(matrix, points[9] - points[0], points[10] - points[1], points[11] - points[2])) return bar;
  let result = leaning.get(bar);
  if (!result) {
    const moved = points.slice();
    for (let i = 0; i < moved.length; i++) {
      const axis = i % 3;
      const rise = points[3 + axis] - (points[axis] + points[6 + axis]) / 2;
      moved[i] += (i < moved.length / 2 ? endShift : -endShift) * rise;
    }
    result = { ...bar, points: moved };
    leaning.set(bar, result);
  }
  return result;
}
