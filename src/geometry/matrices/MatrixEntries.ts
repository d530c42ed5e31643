/**
 * The entries of a matrix, row by row. Plain arrays that hold only fractions are as fast to read as typed arrays of the
 * same length, and six times as fast to make: the system gives memory of its own to each typed array of more than 64
 * bytes.
 */
export type MatrixEntries = number[];

/** The nine entries of a zero matrix. */
export function createNineZeros(): MatrixEntries {
  // A fraction among them has the engine store all as fractions from the start.
  const entries = [0.5, 0, 0, 0, 0, 0, 0, 0, 0];
  entries[0] = 0;
  return entries;
}

/** The sixteen entries of a zero matrix. */
export function createSixteenZeros(): MatrixEntries {
  const entries = [0.5, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0];
  entries[0] = 0;
  return entries;
}
