import { addProductTerms } from "./BezierPolynomialAlgebra.ts";
import { PascalCoefficients } from "./PascalCoefficients.ts";

/**
 * A polynomial of any order, the number of its coefficients, in Bezier form: the sum of bᵢ C(n, i) uⁱ (1 - u)ⁿ⁻ⁱ with n
 * one less than the order.
 */
export class UnivariateBezier {
  /** May be longer than the order; what is behind it means nothing. */
  coffs: Float64Array;
  private _order: number;
  /** Reused by each evaluation. */
  private basisValues: Float64Array | undefined = undefined;

  /** Starts with zeros. */
  constructor(order: number) {
    this.coffs = new Float64Array(order);
    this._order = order;
  }

  get order(): number {
    return this._order;
  }

  /** Changes the number of coefficients, and clears them. */
  allocateToOrder(order: number): void {
    if (this.coffs.length < order) this.coffs = new Float64Array(order);
    this._order = order;
    this.zero();
  }

  zero(): void {
    this.coffs.fill(0);
  }

  /** @param compressToMinimalAllocation copy only the coefficients in use */
  clone(compressToMinimalAllocation: boolean = false): UnivariateBezier {
    const copy = new UnivariateBezier(this._order);
    copy.coffs = this.coffs.slice(0, compressToMinimalAllocation ? this._order : undefined);
    return copy;
  }

  /** Takes a run of coefficients out of an array. */
  static createArraySubset(
    coffs: ArrayLike<number>,
    index0: number,
    order: number,
    result?: UnivariateBezier,
  ): UnivariateBezier {
    const bezier = result ?? new UnivariateBezier(order);
    if (bezier._order !== order) bezier.allocateToOrder(order);
    for (let i = 0; i < order; i++) bezier.coffs[i] = coffs[index0 + i];
    return bezier;
  }

  static createProduct(bezierA: UnivariateBezier, bezierB: UnivariateBezier): UnivariateBezier {
    const [orderA, orderB] = [bezierA._order, bezierB._order];
    const product = new UnivariateBezier(orderA + orderB - 1);
    for (let i = 0; i < orderA; i++) {
      addProductTerms(product.coffs, i, orderA, bezierA.coffs[i], bezierB.coffs, orderB);
    }
    return product;
  }

  /** Adds the square of a polynomial, times a scale; false when its order doesn't fit. */
  addSquaredSquaredBezier(coffA: ArrayLike<number>, scale: number): boolean {
    const orderA = coffA.length;
    if (2 * orderA !== this._order + 1) return false;
    for (let i = 0; i < orderA; i++) addProductTerms(this.coffs, i, orderA, scale * coffA[i], coffA, orderA);
    return true;
  }

  /** @param result reused when it is long enough, as in all evaluations */
  basisFunctions(u: number, result?: Float64Array): Float64Array {
    this.basisValues = PascalCoefficients.getBezierBasisValues(this._order, u, this.basisValues);
    const values = result && result.length >= this._order ? result : new Float64Array(this._order);
    values.set(this.basisValues);
    return values;
  }

  /** Sums up blocks of numbers, one after another in the data, each times its weight. */
  static sumWeightedBlocks(
    weights: ArrayLike<number>,
    numWeights: number,
    data: ArrayLike<number>,
    numPerBlock: number,
    result: Float64Array,
  ): void {
    for (let k = 0; k < numPerBlock; k++) result[k] = 0;
    let next = 0;
    for (let i = 0; i < numWeights; i++) {
      for (let k = 0; k < numPerBlock; k++) result[k] += weights[i] * data[next++];
    }
  }

  /** The point at u of the curve with these control points, one block each. */
  sumBasisFunctions(u: number, polygon: ArrayLike<number>, blockSize: number, result?: Float64Array): Float64Array {
    const point = result && result.length >= blockSize ? result : new Float64Array(blockSize);
    this.basisValues = PascalCoefficients.getBezierBasisValues(this._order, u, this.basisValues);
    UnivariateBezier.sumWeightedBlocks(this.basisValues, this._order, polygon, blockSize, point);
    return point;
  }

  /** The derivative of that point by u. */
  sumBasisFunctionDerivatives(
    u: number,
    polygon: ArrayLike<number>,
    blockSize: number,
    result?: Float64Array,
  ): Float64Array {
    const derivative = result && result.length >= blockSize ? result : new Float64Array(blockSize);
    this.basisValues = PascalCoefficients.getBezierBasisDerivatives(this._order, u, this.basisValues);
    UnivariateBezier.sumWeightedBlocks(this.basisValues, this._order, polygon, blockSize, derivative);
    return derivative;
  }

  /** Divides by u. The first coefficient has to be zero, and there have to be two. */
  deflateLeft(): void {
    this.deflate(1);
  }

  /** Divides by 1 - u. The last coefficient has to be zero, and there have to be two. */
  deflateRight(): void {
    this.deflate(0);
  }

  private deflate(shift: 0 | 1): void {
    const degree = this._order - 1;
    if (degree < 1) return;
    const row = PascalCoefficients.getRow(degree);
    const newRow = PascalCoefficients.getRow(degree - 1);
    for (let i = 0; i < degree; i++) this.coffs[i] = (this.coffs[i + shift] * row[i + shift]) / newRow[i];
    this._order = degree;
  }
}
