import { PascalCoefficients } from "./PascalCoefficients.ts";

type Coefficients = number[] | Float64Array;

/**
 * Arithmetic on the coefficients of polynomials in Bezier form, also on those packed in control points: blocks of
 * numbers, one a point, where the same place in each block belongs to one polynomial. An output array of the wrong length
 * is left alone.
 */
export const BezierPolynomialAlgebra = {
  /** Sets the sum to constA times component A plus constB times component B of the control points. */
  scaledComponentSum(
    sum: Coefficients,
    data: ArrayLike<number>,
    dataBlockSize: number,
    dataOrder: number,
    indexA: number,
    constA: number,
    indexB: number,
    constB: number,
  ): void {
    if (sum.length !== dataOrder) return;
    for (let i = 0; i < dataOrder; i++) {
      const block = i * dataBlockSize;
      sum[i] = constA * data[block + indexA] + constB * data[block + indexB];
    }
  },

  /** Sets the differences between a component of each control point and the one before. */
  componentDifference(
    difference: Coefficients,
    data: ArrayLike<number>,
    dataBlockSize: number,
    dataOrder: number,
    index: number,
  ): void {
    if (difference.length !== dataOrder - 1) return;
    for (let i = 0; i < difference.length; i++) {
      const k = index + i * dataBlockSize;
      difference[i] = data[k + dataBlockSize] - data[k];
    }
  },

  /** Adds the product of A and B, times a scale. */
  accumulateProduct(
    product: Coefficients,
    dataA: ArrayLike<number>,
    dataB: ArrayLike<number>,
    scale: number = 1,
  ): void {
    const orderA = dataA.length;
    if (product.length !== orderA + dataB.length - 1) return;
    for (let i = 0; i < orderA; i++) addProductTerms(product, i, orderA, scale * dataA[i], dataB, dataB.length);
  },

  /**
   * Adds the product of B and the differences between the coefficients of A, times a scale. The derivative of A is its
   * degree times these differences.
   */
  accumulateProductWithDifferences(
    product: Coefficients,
    dataA: ArrayLike<number>,
    dataB: ArrayLike<number>,
    scale: number = 1,
  ): void {
    const orderA = dataA.length - 1;
    if (product.length !== orderA + dataB.length - 1) return;
    for (let i = 0; i < orderA; i++) {
      addProductTerms(product, i, orderA, scale * (dataA[i + 1] - dataA[i]), dataB, dataB.length);
    }
  },
};

/** Adds the product of a polynomial B with a single coefficient, at an index, of a polynomial of a given order. */
export function addProductTerms(
  product: Coefficients,
  index: number,
  orderA: number,
  coefficient: number,
  dataB: ArrayLike<number>,
  orderB: number,
): void {
  const rowA = PascalCoefficients.getRow(orderA - 1);
  const rowB = PascalCoefficients.getRow(orderB - 1);
  const rowC = PascalCoefficients.getRow(orderA + orderB - 2);
  const weighted = coefficient * rowA[index];
  for (let j = 0; j < orderB; j++) product[index + j] += (weighted * dataB[j] * rowB[j]) / rowC[index + j];
}
