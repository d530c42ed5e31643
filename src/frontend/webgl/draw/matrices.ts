/*
 * Lays out a transform for shaders: the coefficients are stored row after row, so each column
 * gathers every third one, such as 0, 3 and 6, and the origin becomes the fourth column.
 */
import type { Transform } from "#geometry/matrices/Transform.ts";

/** Writes a transform as a 4 by 4 matrix, column after column. */
export function writeTransform(transform: Transform, result: Float32Array): void {
  const { origin, matrix } = transform;
  const m = matrix.coffs;
  result[0] = m[0];
  result[1] = m[3];
  result[2] = m[6];
  result[3] = 0;
  result[4] = m[1];
  result[5] = m[4];
  result[6] = m[7];
  result[7] = 0;
  result[8] = m[2];
  result[9] = m[5];
  result[10] = m[8];
  result[11] = 0;
  result[12] = origin.x;
  result[13] = origin.y;
  result[14] = origin.z;
  result[15] = 1;
}
