import { CurveLocationDetail } from "#geometry/curves/CurveLocationDetail.ts";
import type { GeometryHandler } from "#geometry/curves/GeometryHandler.ts";
import type { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import type { StrokeOptions } from "#geometry/curves/strokes/StrokeOptions.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import type { Point2d } from "#geometry/foundation/Point2d.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Point4d } from "#geometry/foundation/Point4d.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { Matrix4d } from "#geometry/matrices/Matrix4d.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import { BezierPolynomialAlgebra } from "#geometry/numerics/bezier/BezierPolynomialAlgebra.ts";
import type { Plane3d } from "#geometry/planes/Plane3d.ts";
import type { Plane3dByOriginAndVectors } from "#geometry/planes/Plane3dByOriginAndVectors.ts";
import { Ray3d } from "#geometry/planes/Ray3d.ts";
import { Bezier1dNd } from "./Bezier1dNd.ts";
import { BezierCurveBase } from "./BezierCurveBase.ts";
import { findBezierRoots } from "./bezierRoots.ts";

/** A Bezier curve by weighted poles: each has its x, y and z times its weight, and then the weight. */
export class BezierCurve3dH extends BezierCurveBase {
  private readonly point = new Float64Array(4);
  private readonly derivative1 = new Float64Array(4);
  private readonly derivative2 = new Float64Array(4);

  private constructor(poles: Float64Array) {
    super(4, poles);
  }

  /** Points without a weight get weight 1. `undefined` without points. */
  static create(points: readonly (Point2d | Point3d | Point4d)[]): BezierCurve3dH | undefined {
    const weighted = points.map((point) =>
      point instanceof Point4d ? point : Point4d.create(point.x, point.y, "z" in point ? point.z : 0, 1),
    );
    const polygon = Bezier1dNd.create(weighted);
    return polygon && new BezierCurve3dH(polygon.packedData);
  }

  /** A curve with poles of zeros, to be loaded. */
  static createOrder(order: number): BezierCurve3dH {
    return new BezierCurve3dH(new Float64Array(4 * order));
  }

  /** Takes the poles of a span from the weighted poles of a B-spline. */
  loadSpan4dPoles(data: Float64Array, spanIndex: number): void {
    this._polygon.loadSpanPoles(data, spanIndex);
  }

  /** Takes the poles of a span from the x, y and z of a B-spline's poles. */
  loadSpan3dPolesWithWeight(data: Float64Array, spanIndex: number, weight: number): void {
    this._polygon.loadSpanPolesWithWeight(data, 3, spanIndex, weight);
  }

  clone(): BezierCurve3dH {
    return new BezierCurve3dH(this.packedPoles.slice());
  }

  isAlmostEqual(other: GeometryQuery): boolean {
    return other instanceof BezierCurve3dH && this._polygon.isAlmostEqual(other._polygon);
  }

  dispatchToGeometryHandler<Result>(handler: GeometryHandler<Result>): Result | undefined {
    return handler.handleBezierCurve3dH(this);
  }

  tryTransformInPlace(transform: Transform): boolean {
    const { packedPoles: data, point } = this;
    for (let i = 0; i < data.length; i += 4) {
      transform.multiplyXYZWToFloat64Array(data[i], data[i + 1], data[i + 2], data[i + 3], point);
      data.set(point, i);
    }
    return true;
  }

  tryMultiplyMatrix4dInPlace(matrix: Matrix4d): boolean {
    const { packedPoles: data } = this;
    const pole = new Point4d();
    for (let i = 0; i < data.length; i += 4) {
      matrix.multiplyXYZW(data[i], data[i + 1], data[i + 2], data[i + 3], pole);
      data[i] = pole.x;
      data[i + 1] = pole.y;
      data[i + 2] = pole.z;
      data[i + 3] = pole.w;
    }
    return true;
  }

  /** Whether all weights are 1. */
  isUnitWeight(tolerance: number = Geometry.smallAngleRadians): boolean {
    const { packedPoles: data } = this;
    for (let i = 3; i < data.length; i += 4) if (!(Math.abs(data[i] - 1) <= tolerance)) return false;
    return true;
  }

  /** `undefined` for a pole without a weight. */
  getPolePoint3d(i: number, result?: Point3d): Point3d | undefined {
    if (!(i >= 0 && i < this.order)) return undefined;
    const data = this.packedPoles;
    const factor = Geometry.conditionalDivideFraction(1, data[4 * i + 3]);
    if (factor === undefined) return undefined;
    return Point3d.create(data[4 * i] * factor, data[4 * i + 1] * factor, data[4 * i + 2] * factor, result);
  }

  fractionToPoint(fraction: number, result?: Point3d): Point3d {
    const [x, y, z, w] = this._polygon.evaluate(fraction, this.point);
    const factor = Geometry.conditionalDivideFraction(1, w) ?? 0;
    return Point3d.create(x * factor, y * factor, z * factor, result);
  }

  /** The x axis where the weight vanishes. */
  fractionToPointAndDerivative(fraction: number, result?: Ray3d): Ray3d {
    this._polygon.evaluateDerivatives(fraction, this.point, this.derivative1);
    return Ray3d.createWeightedDerivative(this.point, this.derivative1, result) ?? Ray3d.createXAxis();
  }

  fractionToPointAnd2Derivatives(fraction: number, result?: Plane3dByOriginAndVectors): Plane3dByOriginAndVectors {
    const { point: p, derivative1: d, derivative2: dd } = this;
    this._polygon.evaluateDerivatives(fraction, p, d, dd);
    return Point4d.createRealDerivativePlane3dByOriginAndVectorsDefault000(
      p[0],
      p[1],
      p[2],
      p[3],
      d[0],
      d[1],
      d[2],
      d[3],
      dd[0],
      dd[1],
      dd[2],
      dd[3],
      result,
    );
  }

  /** Extends the range by the box around the poles, which holds the curve when all weights are positive. */
  extendRange(range: Range3d, transform?: Transform): void {
    const { packedPoles: data } = this;
    for (let i = 0; i < data.length; i += 4) {
      if (transform) range.extendTransformedXYZW(transform, data[i], data[i + 1], data[i + 2], data[i + 3]);
      else range.extendXYZW(data[i], data[i + 1], data[i + 2], data[i + 3]);
    }
  }

  protected poleAltitudes(plane: Plane3d): Float64Array {
    const { packedPoles: data } = this;
    return Float64Array.from({ length: this.order }, (_, i) =>
      plane.altitudeXYZW(data[4 * i], data[4 * i + 1], data[4 * i + 2], data[4 * i + 3]),
    );
  }

  /** Unequal weights bend the curve more than its poles tell: the strokes are refined until the chords are close. */
  override computeStrokeCountForOptions(options?: StrokeOptions): number {
    let count = super.computeStrokeCountForOptions(options);
    const tolerance = options?.chordTol ?? 0;
    if (!(tolerance > 0) || this.isUnitWeight()) return count;
    while (count < 1000 && this.largestChordError(count) > tolerance) count = Math.ceil(1.25 * count);
    return count;
  }

  private largestChordError(count: number): number {
    let error = 0;
    let start = this.fractionToPoint(0);
    for (let i = 1; i <= count; i++) {
      const end = this.fractionToPoint(i / count);
      error = Math.max(error, this.fractionToPoint((i - 0.5) / count).distance(start.interpolate(0.5, end)));
      start = end;
    }
    return error;
  }

  /**
   * Puts the closest point into a detail if it is closer than what is there. Its fraction is that on this curve.
   * @param extendAtStart whether the start counts @param extendAtEnd whether the end counts
   */
  updateClosestPointByTruePerpendicular(
    spacePoint: XYAndZ,
    detail: CurveLocationDetail,
    extendAtStart: boolean = true,
    extendAtEnd: boolean = true,
    xyOnly: boolean = false,
  ): boolean {
    const fractions = findBezierRoots(this.perpendicularPolynomial(spacePoint, xyOnly ? 2 : 3));
    if (extendAtStart) fractions.push(0);
    if (extendAtEnd) fractions.push(1);
    let isImproved = false;
    const point = new Point3d();
    for (const fraction of fractions) {
      this.fractionToPoint(fraction, point);
      const distance = xyOnly ? point.distanceXY(spacePoint) : point.distance(spacePoint);
      if (!(distance < detail.a)) continue;
      CurveLocationDetail.createCurveFractionPointDistance(this, fraction, point, distance, detail);
      isImproved = true;
    }
    return isImproved;
  }

  protected improveClosestPoint(spacePoint: XYAndZ, detail: CurveLocationDetail, xyOnly: boolean): void {
    this.updateClosestPointByTruePerpendicular(spacePoint, detail, false, false, xyOnly);
  }

  /** Zero where the line from the point to the curve is perpendicular to it. */
  private perpendicularPolynomial({ x, y, z }: XYAndZ, dimension: 2 | 3): Float64Array {
    const { order, packedPoles: data } = this;
    const weights = Float64Array.from({ length: order }, (_, i) => data[4 * i + 3]);
    const turn = new Float64Array(2 * order - 2);
    const product = new Float64Array(3 * order - 3);
    const origin = [x, y, z];
    for (let k = 0; k < dimension; k++) {
      // Seen from the point, so that large coordinates do no harm
      const relative = Float64Array.from({ length: order }, (_, i) => data[4 * i + k] - origin[k] * weights[i]);
      turn.fill(0);
      BezierPolynomialAlgebra.accumulateProductWithDifferences(turn, relative, weights);
      BezierPolynomialAlgebra.accumulateProductWithDifferences(turn, weights, relative, -1);
      BezierPolynomialAlgebra.accumulateProduct(product, relative, turn);
    }
    return product;
  }
}
