import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";

export const StandardViewId = {
  /** From above, with north at the top. */
  Top: 0,
  Bottom: 1,
  Left: 2,
  Right: 3,
  Front: 4,
  Back: 5,
  /** From above, the front and the left. */
  Iso: 6,
  /** From above, the front and the right. */
  RightIso: 7,
} as const;
export type StandardViewId = (typeof StandardViewId)[keyof typeof StandardViewId];

// The entries of the isometric axes.
const [half, third, sixth] = [Math.SQRT1_2, 1 / Math.sqrt(3), 1 / Math.sqrt(6)];

const rotations: readonly Matrix3d[] = [
  Matrix3d.createIdentity(),
  Matrix3d.createRowValues(...[1, 0, 0], ...[0, -1, 0], ...[0, 0, -1]),
  Matrix3d.createRowValues(...[0, -1, 0], ...[0, 0, 1], ...[-1, 0, 0]),
  Matrix3d.createRowValues(...[0, 1, 0], ...[0, 0, 1], ...[1, 0, 0]),
  Matrix3d.createRowValues(...[1, 0, 0], ...[0, 0, 1], ...[0, -1, 0]),
  Matrix3d.createRowValues(...[-1, 0, 0], ...[0, 0, 1], ...[0, 1, 0]),
  Matrix3d.createRowValues(...[half, -half, 0], ...[sixth, sixth, 2 * sixth], ...[-third, -third, third]),
  Matrix3d.createRowValues(...[half, half, 0], ...[-sixth, sixth, 2 * sixth], ...[third, -third, third]),
];
for (const rotation of rotations) Object.freeze(rotation);

export const StandardView = {
  /** Returns the rotation from the world to a standard view: its rows are the view's axes. Nobody may change it. */
  getStandardRotation: (id: StandardViewId): Matrix3d => rotations[id] ?? rotations[StandardViewId.Top],
} as const;
