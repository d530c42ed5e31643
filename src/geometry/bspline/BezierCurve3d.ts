/*
 * Keeps an unweighted curve as one flat array of x, y and z triples, held by the `Bezier1dNd` of
 * the base class, which also does the evaluation. Evaluations write into scratch arrays that
 * belong to the curve, and the numbers go from there into a result object. A curve that serves as
 * a span of a B-spline gets its poles in two steps: they are loaded here, then saturated through
 * the base class, and only then do they describe that span. The closest point search alone goes
 * through a temporary weighted curve.
 */
import type { CurveLocationDetail } from "#geometry/curves/CurveLocationDetail.ts";
import type { GeometryHandler } from "#geometry/curves/GeometryHandler.ts";
import type { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import { LineString3d } from "#geometry/curves/LineString3d.ts";
import type { Point2d } from "#geometry/foundation/Point2d.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import type { Plane3d } from "#geometry/planes/Plane3d.ts";
import { Plane3dByOriginAndVectors } from "#geometry/planes/Plane3dByOriginAndVectors.ts";
import { Ray3d } from "#geometry/planes/Ray3d.ts";
import { Bezier1dNd } from "./Bezier1dNd.ts";
import { BezierCurve3dH } from "./BezierCurve3dH.ts";
import { BezierCurveBase } from "./BezierCurveBase.ts";

/** A Bezier curve by the x, y and z of its poles. */
export class BezierCurve3d extends BezierCurveBase {
  /**
   * Scratch space that the next evaluation or transform overwrites, so it must not be handed out.
   */
  private readonly point = new Float64Array(3);
  private readonly derivative1 = new Float64Array(3);
  private readonly derivative2 = new Float64Array(3);

  private constructor(poles: Float64Array) {
    super(3, poles);
  }

  /** `undefined` without points, and for weighted ones. */
  static create(points: readonly (Point2d | Point3d)[]): BezierCurve3d | undefined {
    // `Bezier1dNd.create` takes the number of coordinates from the first point alone, so plain 2D
    // points are lifted to 3D before it sees them.
    const polygon = Bezier1dNd.create(points.map((point) => ("z" in point ? point : Point3d.create(point.x, point.y))));
    // The array was made for this call, so the curve can own it without another copy.
    return polygon?.blockSize === 3 ? new BezierCurve3d(polygon.packedData) : undefined;
  }

  /** A curve with all poles at the origin, to be loaded. */
  static createOrder(order: number): BezierCurve3d {
    return new BezierCurve3d(new Float64Array(3 * order));
  }

  /** Takes the poles of a span from the x, y and z of a B-spline's poles. */
  loadSpanPoles(data: Float64Array, spanIndex: number): void {
    // Reads as many poles as the curve has: with order 4, span 2 takes data[6] to data[17].
    this._polygon.loadSpanPoles(data, spanIndex);
  }

  /**
   * Copies the poles but not the place on a parent B-spline: the clone's parent fractions run from
   * 0 to 1 until it is saturated itself.
   */
  clone(): BezierCurve3d {
    return new BezierCurve3d(this.packedPoles.slice());
  }

  isAlmostEqual(other: GeometryQuery): boolean {
    return other instanceof BezierCurve3d && this._polygon.isAlmostEqual(other._polygon);
  }

  dispatchToGeometryHandler<Result>(handler: GeometryHandler<Result>): Result | undefined {
    return handler.handleBezierCurve3d(this);
  }

  /**
   * Each point of the curve is an affine combination of the poles, so moving the poles moves the
   * curve exactly and leaves every fraction at its place.
   */
  tryTransformInPlace(transform: Transform): boolean {
    const { packedPoles: data } = this;
    const point = this.point;
    for (let i = 0; i < data.length; i += 3) {
      transform.multiplyXYZToFloat64Array(data[i], data[i + 1], data[i + 2], point);
      data.set(point, i);
    }
    return true;
  }

  getPolePoint3d(i: number, result?: Point3d): Point3d | undefined {
    // Phrased so that NaN fails as well. The `undefined` behind the last pole is what ends the
    // loop in `polygonLength`.
    if (!(i >= 0 && i < this.order)) return undefined;
    const data = this.packedPoles;
    return Point3d.create(data[3 * i], data[3 * i + 1], data[3 * i + 2], result);
  }

  copyPointsAsLineString(): LineString3d {
    const polygon = LineString3d.create();
    const { packedPoles: data } = this;
    for (let i = 0; i < data.length; i += 3) polygon.addPointXYZ(data[i], data[i + 1], data[i + 2]);
    return polygon;
  }

  fractionToPoint(fraction: number, result?: Point3d): Point3d {
    const [x, y, z] = this._polygon.evaluate(fraction, this.point);
    return Point3d.create(x, y, z, result);
  }

  fractionToPointAndDerivative(fraction: number, result?: Ray3d): Ray3d {
    const { point, derivative1: d } = this;
    this._polygon.evaluateDerivatives(fraction, point, d);
    return Ray3d.createXYZUVW(point[0], point[1], point[2], d[0], d[1], d[2], result);
  }

  fractionToPointAnd2Derivatives(fraction: number, result?: Plane3dByOriginAndVectors): Plane3dByOriginAndVectors {
    const { point, derivative1: d, derivative2: dd } = this;
    // With order 2 the second derivative stays zero: it is cleared first, and filled only at the
    // step where three poles are left.
    this._polygon.evaluateDerivatives(fraction, point, d, dd);
    return Plane3dByOriginAndVectors.createOriginAndVectorsXYZ(
      point[0],
      point[1],
      point[2],
      d[0],
      d[1],
      d[2],
      dd[0],
      dd[1],
      dd[2],
      result,
    );
  }

  /** Extends the range by the box around the poles, which holds the curve. */
  extendRange(range: Range3d, transform?: Transform): void {
    const { packedPoles: data } = this;
    // The box can be larger than the curve: poles with y of 0, 1 and 0 extend it to 1, though the
    // curve rises only to 0.5.
    for (let i = 0; i < data.length; i += 3) {
      if (transform) range.extendTransformedXYZ(transform, data[i], data[i + 1], data[i + 2]);
      else range.extendXYZ(data[i], data[i + 1], data[i + 2]);
    }
  }

  protected improveClosestPoint(spacePoint: XYAndZ, detail: CurveLocationDetail, xyOnly: boolean): void {
    const weighted = BezierCurve3dH.createOrder(this.order);
    // With weight 1 on all poles the weighted curve has the same points at the same fractions, so
    // a fraction found there holds here.
    weighted.loadSpan3dPolesWithWeight(this.packedPoles, 0, 1);
    // The two `false` keep the ends from being added as candidates. An improved detail refers to
    // the temporary curve and has to be pointed back to this one.
    if (weighted.updateClosestPointByTruePerpendicular(spacePoint, detail, false, false, xyOnly)) detail.setCurve(this);
  }

  protected poleAltitudes(plane: Plane3d): Float64Array {
    const { packedPoles: data } = this;
    // Altitude is affine in the point, so these values are the Bezier coefficients of the altitude
    // along the curve, and its roots are the crossings. A line with altitudes -1 and 3 crosses at
    // fraction 0.25.
    return Float64Array.from({ length: this.order }, (_, i) =>
      plane.altitudeXYZ(data[3 * i], data[3 * i + 1], data[3 * i + 2]),
    );
  }
}
