import { Matrix3d } from "./Matrix3d.ts";

/** The sides from which people look at a model, and two of its upper corners. */
export const StandardViewIndex = {
  Top: 0,
  Bottom: 1,
  Left: 2,
  Right: 3,
  Front: 4,
  Back: 5,
  /** From the left in front. */
  Iso: 6,
  /** From the right in front. */
  RightIso: 7,
} as const;
export type StandardViewIndex = (typeof StandardViewIndex)[keyof typeof StandardViewIndex];

/** What points right, up and towards the eye, at any length. */
const axes: readonly (readonly number[])[] = [
  [1, 0, 0, 0, 1, 0, 0, 0, 1],
  [1, 0, 0, 0, -1, 0, 0, 0, -1],
  [0, -1, 0, 0, 0, 1, -1, 0, 0],
  [0, 1, 0, 0, 0, 1, 1, 0, 0],
  [1, 0, 0, 0, 0, 1, 0, -1, 0],
  [-1, 0, 0, 0, 0, 1, 0, 1, 0],
  [1, -1, 0, 1, 1, 2, -1, -1, 1],
  [1, 1, 0, -1, 1, 2, 1, -1, 1],
];

/** The turn from the world to a standard view, whose axes are its rows. */
export function standardViewRotation(index: StandardViewIndex, result?: Matrix3d): Matrix3d {
  const [xx, xy, xz, yx, yy, yz, zx, zy, zz] = axes[index];
  const matrix = Matrix3d.createRowValues(xx, xy, xz, yx, yy, yz, zx, zy, zz, result);
  matrix.normalizeRowsInPlace();
  matrix.setupInverseTranspose();
  return matrix;
}
