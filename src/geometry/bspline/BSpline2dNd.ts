import { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import { AxisOrder, Geometry } from "#geometry/foundation/Geometry.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import type { Plane3dByOriginAndVectors } from "#geometry/planes/Plane3dByOriginAndVectors.ts";
import { BSplineWrapMode, type KnotVector } from "./KnotVector.ts";

/** The two directions of a surface, as indices. */
export const UVSelect = { uDirection: 0, vDirection: 1 } as const;
export type UVSelect = (typeof UVSelect)[keyof typeof UVSelect];

type Pair<T> = readonly [T, T];

/**
 * A surface with a grid of poles and a B-spline along each direction. An evaluation leaves its results in the buffers,
 * where the next one overwrites them.
 */
export abstract class BSpline2dNd extends GeometryQuery {
  readonly knots: Pair<KnotVector>;
  /** The coordinates of all poles: row after row, with u going on fastest. */
  readonly coffs: Float64Array;
  readonly poleDimension: number;
  private readonly numPoles: Pair<number>;
  protected readonly _basisBufferUV: Pair<Float64Array>;
  protected readonly _basisBuffer1UV: Pair<Float64Array>;
  protected readonly _poleBuffer: Float64Array;
  protected readonly _poleBuffer1UV: Pair<Float64Array>;

  /** Keeps the knots and the poles themselves. */
  protected constructor(
    numPolesU: number,
    numPolesV: number,
    poleLength: number,
    knotsU: KnotVector,
    knotsV: KnotVector,
    coffs: Float64Array,
  ) {
    super();
    this.knots = [knotsU, knotsV];
    this.coffs = coffs;
    this.poleDimension = poleLength;
    this.numPoles = [numPolesU, numPolesV];
    const createBasis = (): Pair<Float64Array> => [
      new Float64Array(knotsU.degree + 1),
      new Float64Array(knotsV.degree + 1),
    ];
    this._basisBufferUV = createBasis();
    this._basisBuffer1UV = createBasis();
    this._poleBuffer = new Float64Array(poleLength);
    this._poleBuffer1UV = [new Float64Array(poleLength), new Float64Array(poleLength)];
  }

  get geometryCategory(): "bsurf" {
    return "bsurf";
  }

  numPolesUV(select: UVSelect): number {
    return this.numPoles[select];
  }
  degreeUV(select: UVSelect): number {
    return this.knots[select].degree;
  }
  orderUV(select: UVSelect): number {
    return this.knots[select].degree + 1;
  }
  numSpanUV(select: UVSelect): number {
    return this.numPoles[select] - this.knots[select].degree;
  }
  numPolesTotal(): number {
    return this.numPoles[0] * this.numPoles[1];
  }

  getWrappable(select: UVSelect): BSplineWrapMode {
    return this.knots[select].wrappable;
  }
  setWrappable(select: UVSelect, mode: BSplineWrapMode): void {
    this.knots[select].wrappable = mode;
  }

  // Evaluation

  /** The weights of the poles in one direction. Indices beyond an end mean the span there. */
  spanFractionsToBasisFunctions(
    select: UVSelect,
    spanIndex: number,
    spanFraction: number,
    f: Float64Array,
    df?: Float64Array,
  ): boolean {
    const knots = this.knots[select];
    const span = Math.min(Math.max(0, spanIndex), this.numSpanUV(select) - 1);
    const knotIndex0 = span + knots.degree - 1;
    const knot = knots.baseKnotFractionToKnot(knotIndex0, spanFraction);
    return df
      ? knots.evaluateBasisFunctions1(knotIndex0, knot, f, df)
      : knots.evaluateBasisFunctions(knotIndex0, knot, f);
  }

  sumPoleBufferForSpan(poleIndexU: number, poleIndexV: number): void {
    const [basisU, basisV] = this._basisBufferUV;
    this.sumPoles(poleIndexU, poleIndexV, basisU, basisV, this._poleBuffer);
  }

  sumPoleBufferDerivativesForSpan(poleIndexU: number, poleIndexV: number): void {
    const [basisU, basisV] = this._basisBufferUV;
    const [basis1U, basis1V] = this._basisBuffer1UV;
    this.sumPoles(poleIndexU, poleIndexV, basis1U, basisV, this._poleBuffer1UV[0]);
    this.sumPoles(poleIndexU, poleIndexV, basisU, basis1V, this._poleBuffer1UV[1]);
  }

  private sumPoles(u: number, v: number, weightsU: Float64Array, weightsV: Float64Array, sum: Float64Array): void {
    const { coffs, poleDimension } = this;
    const rowLength = this.numPoles[0] * poleDimension;
    for (let k = 0; k < poleDimension; k++) sum[k] = 0;
    for (let j = 0; j < weightsV.length; j++) {
      let next = (v + j) * rowLength + u * poleDimension;
      for (let i = 0; i < weightsU.length; i++) {
        const weight = weightsU[i] * weightsV[j];
        for (let k = 0; k < poleDimension; k++) sum[k] += weight * coffs[next++];
      }
    }
  }

  /** Fills the buffers at two knot values. @param numDerivative 0, or more for the first derivatives too */
  evaluateBuffersAtKnot(u: number, v: number, numDerivative: number = 0): void {
    const [knotsU, knotsV] = this.knots;
    const [basisU, basisV] = this._basisBufferUV;
    const knotIndexU = knotsU.knotToLeftKnotIndex(u);
    const knotIndexV = knotsV.knotToLeftKnotIndex(v);
    const poleIndexU = knotIndexU - knotsU.degree + 1;
    const poleIndexV = knotIndexV - knotsV.degree + 1;
    if (numDerivative < 1) {
      knotsU.evaluateBasisFunctions(knotIndexU, u, basisU);
      knotsV.evaluateBasisFunctions(knotIndexV, v, basisV);
      this.sumPoleBufferForSpan(poleIndexU, poleIndexV);
      return;
    }
    knotsU.evaluateBasisFunctions1(knotIndexU, u, basisU, this._basisBuffer1UV[0]);
    knotsV.evaluateBasisFunctions1(knotIndexV, v, basisV, this._basisBuffer1UV[1]);
    this.sumPoleBufferForSpan(poleIndexU, poleIndexV);
    this.sumPoleBufferDerivativesForSpan(poleIndexU, poleIndexV);
  }

  protected evaluateBuffersAtFraction(fractionU: number, fractionV: number, numDerivative: number): void {
    const [knotsU, knotsV] = this.knots;
    this.evaluateBuffersAtKnot(knotsU.fractionToKnot(fractionU), knotsV.fractionToKnot(fractionV), numDerivative);
  }

  abstract fractionToPoint(fractionU: number, fractionV: number, result?: Point3d): Point3d;

  /** The point with its derivatives by the fractions of u and v. */
  abstract fractionToPointAndDerivatives(
    fractionU: number,
    fractionV: number,
    result?: Plane3dByOriginAndVectors,
  ): Plane3dByOriginAndVectors;

  /** The frame at a point, with x along u and z across the surface. `undefined` where the derivatives are parallel. */
  fractionToRigidFrame(fractionU: number, fractionV: number, result?: Transform): Transform | undefined {
    const { origin, vectorU, vectorV } = this.fractionToPointAndDerivatives(fractionU, fractionV);
    const axes = Matrix3d.createRigidFromColumns(vectorU, vectorV, AxisOrder.XYZ);
    return axes ? Transform.createOriginAndMatrix(origin, axes, result) : result;
  }

  // The functions above, under the names that faceting uses

  uvFractionToPoint(u: number, v: number, result?: Point3d): Point3d {
    return this.fractionToPoint(u, v, result);
  }
  uvFractionToPointAndTangents(u: number, v: number, result?: Plane3dByOriginAndVectors): Plane3dByOriginAndVectors {
    return this.fractionToPointAndDerivatives(u, v, result);
  }

  // Ranges, by the box around the poles

  extendRangeXYZ(range: Range3d, transform?: Transform): void {
    const { coffs, poleDimension } = this;
    for (let i = 0; i + poleDimension <= coffs.length; i += poleDimension) {
      if (transform) range.extendTransformedXYZ(transform, coffs[i], coffs[i + 1], coffs[i + 2]);
      else range.extendXYZ(coffs[i], coffs[i + 1], coffs[i + 2]);
    }
  }

  /** Like `extendRangeXYZ`, for weighted poles. Those without a weight are left out. */
  extendRangeXYZH(range: Range3d, transform?: Transform): void {
    const { coffs } = this;
    for (let i = 0; i + 4 <= coffs.length; i += 4) {
      const weight = coffs[i + 3];
      if (weight === 0) continue;
      const scale = 1 / weight;
      if (transform)
        range.extendTransformedXYZ(transform, coffs[i] * scale, coffs[i + 1] * scale, coffs[i + 2] * scale);
      else range.extendXYZ(coffs[i] * scale, coffs[i + 1] * scale, coffs[i + 2] * scale);
    }
  }

  // Changes

  /** Turns one direction round. */
  reverseInPlace(select: UVSelect): void {
    const [numPolesU, numPolesV] = this.numPoles;
    const { poleDimension } = this;
    const rowLength = numPolesU * poleDimension;
    if (select === UVSelect.uDirection) {
      for (let row = 0; row < numPolesV; row++) {
        for (let i = 0, j = numPolesU - 1; i < j; i++, j--) {
          this.swapBlocks(row * rowLength + i * poleDimension, row * rowLength + j * poleDimension, poleDimension);
        }
      }
    } else {
      for (let i = 0, j = numPolesV - 1; i < j; i++, j--) this.swapBlocks(i * rowLength, j * rowLength, rowLength);
    }
    this.knots[select].reflectKnots();
  }

  /** Exchanges two runs of coordinates. */
  swapBlocks(i0: number, i1: number, numSwap: number): void {
    const { coffs } = this;
    for (let k = 0; k < numSwap; k++) {
      const value = coffs[i0 + k];
      coffs[i0 + k] = coffs[i1 + k];
      coffs[i1 + k] = value;
    }
  }

  // Closure

  /** Whether the poles are repeated as in a direction that is closed in this way. */
  testClosableGrid(select: UVSelect, mode: BSplineWrapMode = this.getWrappable(select)): boolean {
    if (mode === BSplineWrapMode.None) return false;
    const numWrap = mode === BSplineWrapMode.OpenByAddingControlPoints ? this.degreeUV(select) : 1;
    const [numPolesU, numPolesV] = this.numPoles;
    return BSpline2dNd.isWrappedGrid(this.coffs, numPolesV, numPolesU, this.poleDimension, numWrap, select);
  }

  /** Whether the last columns (along u) or rows (along v) of a grid are the first ones again. */
  static isWrappedGrid(
    data: Float64Array,
    numRows: number,
    numColumns: number,
    dimension: number,
    numWrap: number,
    select: UVSelect,
  ): boolean {
    const rowLength = numColumns * dimension;
    const isAlongU = select === UVSelect.uDirection;
    const offset = isAlongU ? (numColumns - numWrap) * dimension : (numRows - numWrap) * rowLength;
    const length = isAlongU ? numWrap * dimension : rowLength;
    for (let row = 0; row < (isAlongU ? numRows : numWrap); row++) {
      for (let i = row * rowLength; i < row * rowLength + length; i++) {
        if (!Geometry.isSameCoordinate(data[i], data[i + offset])) return false;
      }
    }
    return true;
  }

  /** How a direction is closed; `None` when poles or knots don't agree with what is recorded. */
  isClosableSurface(select: UVSelect): BSplineWrapMode {
    const mode = this.getWrappable(select);
    return this.knots[select].testClosable(mode) && this.testClosableGrid(select, mode) ? mode : BSplineWrapMode.None;
  }

  protected hasAlmostEqualKnots(other: BSpline2dNd): boolean {
    return this.knots[0].isAlmostEqual(other.knots[0]) && this.knots[1].isAlmostEqual(other.knots[1]);
  }
}
