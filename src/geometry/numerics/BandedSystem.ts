/**
 * Arithmetic on rows of numbers that lie one after another in a flat array. The array given last tells how long a row is.
 * Sizes are not checked.
 */
export const BandedSystem = {
  /** A row becomes another one minus an array. */
  blockAssignBlockMinusArray(
    dest: number[] | Float64Array,
    destRow: number,
    sourceA: ArrayLike<number>,
    sourceARow: number,
    sourceB: ArrayLike<number>,
  ): void {
    BandedSystem.blockSumOfScaledBlockScaledArray(dest, destRow, sourceA, sourceARow, 1, sourceB, -1);
  },

  /** A row becomes another one times a scale, plus an array times a scale. */
  blockSumOfScaledBlockScaledArray(
    dest: number[] | Float64Array,
    destRow: number,
    sourceA: ArrayLike<number>,
    sourceBRow: number,
    scaleA: number,
    sourceB: ArrayLike<number>,
    scaleB: number,
  ): void {
    const n = sourceB.length;
    const to = destRow * n;
    const from = sourceBRow * n;
    for (let i = 0; i < n; i++) dest[to + i] = sourceA[from + i] * scaleA + sourceB[i] * scaleB;
  },

  /**
   * A banded matrix times a full one.
   * @param bw the width of the band, an odd number
   * @param bandedMatrix `bw` coefficients a row, with the diagonal in the middle; those outside the matrix are not read
   * @param rhs `numRHS` numbers a row
   */
  multiplyBandedTimesFull(
    numRow: number,
    bw: number,
    bandedMatrix: ArrayLike<number>,
    numRHS: number,
    rhs: ArrayLike<number>,
  ): Float64Array {
    const product = new Float64Array(rhs.length);
    const h = Math.floor(bw / 2);
    for (let row = 0; row < numRow; row++) {
      const start = Math.max(0, row - h);
      const end = Math.min(numRow, row + h + 1);
      for (let column = 0; column < numRHS; column++) {
        let sum = 0;
        for (let k = start; k < end; k++) sum += bandedMatrix[row * bw + k - row + h] * rhs[k * numRHS + column];
        product[row * numRHS + column] = sum;
      }
    }
    return product;
  },
};
