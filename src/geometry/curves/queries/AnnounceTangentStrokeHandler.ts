import { CurveLocationDetail } from "#geometry/curves/CurveLocationDetail.ts";
import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { Ray3d } from "#geometry/planes/Ray3d.ts";
import { CurveRootStrokeHandler } from "./CurveRootStrokeHandler.ts";

export interface TangentOptions {
  /** The direction towards the viewer; the z axis unless given. */
  readonly vectorToEye?: XYAndZ;
  /** How far the space point may be from a tangent that it counts as being on. */
  readonly distanceTol?: number;
}

/** Finds the places on a curve whose tangent line goes through a point in space, as the viewer sees it. */
export class AnnounceTangentStrokeHandler extends CurveRootStrokeHandler {
  private readonly spacePoint: Point3d;
  private readonly announceTangent: (tangent: CurveLocationDetail) => void;
  private readonly _vectorToEye: Vector3d;
  private readonly _distanceTol: number;
  private readonly detail = new CurveLocationDetail();
  private readonly normal = new Vector3d();
  /** The place announced last. */
  private curveMRU: CurvePrimitive | undefined = undefined;
  private fractionMRU = 0;

  /** @param announceTangent gets the same object each time: it copies what it keeps */
  constructor(
    spacePoint: XYAndZ,
    announceTangent: (tangent: CurveLocationDetail) => void,
    options: TangentOptions = {},
  ) {
    super();
    this.spacePoint = new Point3d(spacePoint.x, spacePoint.y, spacePoint.z);
    this.announceTangent = announceTangent;
    const { x, y, z } = options.vectorToEye ?? Vector3d.unitZ();
    this._vectorToEye = new Vector3d(x, y, z);
    this._distanceTol = options.distanceTol ?? Geometry.smallMetricDistance;
  }

  /** The signed distance of the space point from the plane of the tangent and the viewer's direction. */
  protected evaluateRay({ origin, direction }: Ray3d): number | undefined {
    const { spacePoint } = this;
    const normal = this._vectorToEye.crossProduct(direction, this.normal);
    const length = normal.magnitude();
    // The viewer sees a tangent that points at him as a point.
    if (!(length > Geometry.smallFraction * this._vectorToEye.magnitude() * direction.magnitude())) return undefined;
    return normal.dotProductStartEnd(origin, spacePoint) / length;
  }

  /** Also finds tangents between samples on the same side: one that only touches there, or two close to each other. */
  protected override searchSamples(fractions: readonly number[], values: readonly number[]): void {
    super.searchSamples(fractions, values);
    const last = values.length - 1;
    for (let i = 0; i <= last; i++) {
      const before = Math.max(0, i - 1);
      const after = Math.min(i + 1, last);
      const value = Math.abs(values[i]);
      const isSmallest =
        values[before] * values[i] > 0 &&
        values[after] * values[i] > 0 &&
        value <= Math.abs(values[before]) &&
        value <= Math.abs(values[after]);
      if (isSmallest) this.searchTouch(fractions[before], values[before], fractions[after], values[after]);
    }
  }

  /** Narrows down the smallest distance between two places on the same side by the golden section. */
  private searchTouch(fractionA: number, valueA: number, fractionB: number, valueB: number): void {
    const share = 0.5 * (3 - Math.sqrt(5));
    const side = Math.sign(valueA);
    let [a, b] = [fractionA, fractionB];
    let c = a + share * (b - a);
    let d = b - share * (b - a);
    let distanceC = side * this.valueAt(c);
    let distanceD = side * this.valueAt(d);
    while (Math.abs(b - a) > 1e-9) {
      const [other, distance] = distanceC < 0 ? [c, distanceC] : [d, distanceD];
      if (distance < 0) {
        // The other side: there is a tangent on the way there, and one on the way back.
        this.searchBetween(fractionA, valueA, other, side * distance);
        this.searchBetween(other, side * distance, fractionB, valueB);
        return;
      }
      if (distanceC <= distanceD) {
        [b, d, distanceD] = [d, c, distanceC];
        c = a + share * (b - a);
        distanceC = side * this.valueAt(c);
      } else {
        [a, c, distanceC] = [c, d, distanceD];
        d = b - share * (b - a);
        distanceD = side * this.valueAt(d);
      }
    }
    const fraction = 0.5 * (a + b);
    if (Math.abs(this.valueAt(fraction)) <= this._distanceTol) this.announceSolutionFraction(fraction);
  }

  private valueAt(fraction: number): number {
    return this.evaluate(fraction) ? this.currentF : Number.NaN;
  }

  /** At a corner, the space point changes the side without being on a tangent. */
  protected override announceSolutionFraction(fraction: number): void {
    const tolerance = Math.max(this._distanceTol, Geometry.smallMetricDistance);
    if (Math.abs(this.valueAt(fraction)) <= tolerance) super.announceSolutionFraction(fraction);
  }

  /** A straight piece is its own tangent: the end that is nearer to the space point stands for it. */
  announceSegmentInterval(
    curve: CurvePrimitive,
    point0: Point3d,
    point1: Point3d,
    _numStrokes: number,
    fraction0: number,
    fraction1: number,
  ): void {
    const isStartNearer = this.spacePoint.distanceSquared(point0) < this.spacePoint.distanceSquared(point1);
    // The ends may be corners, with a tangent on either side.
    this.startCurvePrimitive(curve);
    if (!(Math.abs(this.valueAt(0.5 * (fraction0 + fraction1))) <= this._distanceTol)) return;
    if (isStartNearer) this.announceCandidate(curve, fraction0, point0);
    else this.announceCandidate(curve, fraction1, point1);
  }

  protected announceCandidate(curve: CurvePrimitive, fraction: number, point: Point3d): void {
    const reported = this._parentCurvePrimitive ?? curve;
    // The end of a stroke is the start of the next.
    if (reported === this.curveMRU && Math.abs(fraction - this.fractionMRU) <= Geometry.smallFloatingPoint) return;
    this.curveMRU = reported;
    this.fractionMRU = fraction;
    this.announceTangent(CurveLocationDetail.createCurveFractionPoint(reported, fraction, point, this.detail));
  }
}
