/*
 * Pairs a cubic B-spline with the options it was fitted from. The equations are solved once, in
 * createCapture. Later changes are made to the options and to the curve alike, so that the two
 * keep describing the same shape without a new fit.
 */
import { Point3dArray } from "#geometry/arrays/Point3dArray.ts";
import type { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import { ProxyCurve } from "#geometry/curves/ProxyCurve.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import type { BSplineCurve3d } from "./BSplineCurve3d.ts";
import { C2CubicFit } from "./C2CubicFit.ts";
import { InterpolationCurve3dOptions } from "./InterpolationCurve3dOptions.ts";

/** A smooth curve through points, which keeps these and how it was fitted. */
export class InterpolationCurve3d extends ProxyCurve {
  readonly options: InterpolationCurve3dOptions;

  private constructor(options: InterpolationCurve3dOptions, curve: BSplineCurve3d) {
    super(curve);
    this.options = options;
  }

  /** Keeps the options themselves. `undefined` for fewer than two different points. */
  static createCapture(options: InterpolationCurve3dOptions): InterpolationCurve3d | undefined {
    // The fit works on a checked copy, so repeated points stay in the options although the curve
    // is solved without them.
    const curve = C2CubicFit.createCurve(options);
    return curve && new InterpolationCurve3d(options, curve);
  }

  get curvePrimitiveType(): "interpolationCurve" {
    return "interpolationCurve";
  }

  cloneProps(): ReturnType<InterpolationCurve3dOptions["cloneAsInterpolationCurve3dProps"]> {
    return this.options.cloneAsInterpolationCurve3dProps();
  }

  clone(): InterpolationCurve3d {
    return new InterpolationCurve3d(this.options.clone(), this._proxyCurve.clone() as BSplineCurve3d);
  }

  reverseInPlace(): void {
    // Parameters 0, 0.2, 1 become 0, 0.8, 1 here. The tangents trade places but keep their
    // directions, as each points into the curve.
    this.options.reverseInPlace();
    this._proxyCurve.reverseInPlace();
  }

  /** Keeps the parameters of the points, so that the curve is the image of what it was. */
  tryTransformInPlace(transform: Transform): boolean {
    const { options } = this;
    // Must come before the points move, since uneven scaling changes the ratios of their
    // distances. An open curve through (0,0), (1,0), (1,1) has parameters 0, 0.5, 1; after
    // stretching x by 3, the distances 3 and 1 would give 0, 0.75, 1.
    options.knots ??= C2CubicFit.constructFitParametersFromPoints(
      options.fitPoints,
      options.isChordLenKnots,
      options.closed,
    );
    transform.multiplyPoint3dArrayInPlace(options.fitPoints);
    for (const tangent of [options.startTangent, options.endTangent]) {
      if (tangent) transform.multiplyVector(tangent, tangent);
    }
    return this._proxyCurve.tryTransformInPlace(transform);
  }

  isAlmostEqual(other: GeometryQuery): boolean {
    if (!(other instanceof InterpolationCurve3d)) return false;
    const { areAlmostEqualAllow000AsUndefined: isSameTangent } = InterpolationCurve3dOptions;
    const { options: a } = this;
    const { options: b } = other;
    // Knots and fitting flags aren't compared themselves; they count only through the curve they
    // led to.
    return (
      Boolean(a.closed) === Boolean(b.closed) &&
      Point3dArray.isAlmostEqual(pack(a), pack(b)) &&
      isSameTangent(a.startTangent, b.startTangent) &&
      isSameTangent(a.endTangent, b.endTangent) &&
      this._proxyCurve.isAlmostEqual(other._proxyCurve)
    );
  }
}

function pack({ fitPoints }: InterpolationCurve3dOptions): Float64Array {
  return Float64Array.from(fitPoints.flatMap((point) => point.toArray()));
}
