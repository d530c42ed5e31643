import { Point3dArray } from "#geometry/arrays/Point3dArray.ts";
import { Point3dArrayCarrier } from "#geometry/arrays/Point3dArrayCarrier.ts";
import type { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import { ProxyCurve } from "#geometry/curves/ProxyCurve.ts";
import { type Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import { BSplineCurve3d } from "./BSplineCurve3d.ts";

/** The design of an Akima curve. */
export class AkimaCurve3dOptions {
  /** The array itself. */
  readonly fitPoints: Point3d[];

  constructor(fitPoints: Point3d[]) {
    this.fitPoints = fitPoints;
  }

  clone(): AkimaCurve3dOptions {
    return new AkimaCurve3dOptions(this.fitPoints.map((point) => point.clone()));
  }
}

/** A curve through points by Akima's method: each point bends it only nearby, so that it hardly swings. */
export class AkimaCurve3d extends ProxyCurve {
  readonly options: AkimaCurve3dOptions;

  private constructor(options: AkimaCurve3dOptions, curve: BSplineCurve3d) {
    super(curve);
    this.options = options;
  }

  /** Keeps the options themselves. `undefined` for fewer than two different points. */
  static createCapture(options: AkimaCurve3dOptions): AkimaCurve3d | undefined {
    const curve = fitAkimaCurve(options.fitPoints);
    return curve && new AkimaCurve3d(options, curve);
  }

  get curvePrimitiveType(): "akimaCurve" {
    return "akimaCurve";
  }

  copyFitPointsFloat64Array(): Float64Array {
    return Float64Array.from(this.options.fitPoints.flatMap((point) => point.toArray()));
  }

  clone(): AkimaCurve3d {
    return new AkimaCurve3d(this.options.clone(), this._proxyCurve.clone() as BSplineCurve3d);
  }

  reverseInPlace(): void {
    this.options.fitPoints.reverse();
    this._proxyCurve.reverseInPlace();
  }

  /** Fits the curve to the transformed points, as it will be fitted when it is read again. */
  tryTransformInPlace(transform: Transform): boolean {
    const points = transform.multiplyPoint3dArray(this.options.fitPoints);
    const curve = fitAkimaCurve(points);
    if (!curve) return false;
    this.options.fitPoints.splice(0, points.length, ...points);
    this._proxyCurve = curve;
    return true;
  }

  isAlmostEqual(other: GeometryQuery): boolean {
    return (
      other instanceof AkimaCurve3d &&
      Point3dArray.isAlmostEqual(this.copyFitPointsFloat64Array(), other.copyFitPointsFloat64Array())
    );
  }
}

/** Cubic pieces between the points, each with the same tangent as its neighbour. */
function fitAkimaCurve(fitPoints: readonly Point3d[]): BSplineCurve3d | undefined {
  const duplicates = new Set(new Point3dArrayCarrier([...fitPoints]).findOrderedDuplicates(undefined, true));
  const points = fitPoints.filter((_, i) => !duplicates.has(i));
  const count = points.length;
  if (count < 2) return undefined;
  const lengths = points.slice(1).map((point, i) => points[i].distance(point));
  const slopes = lengths.map((length, i) => points[i].vectorTo(points[i + 1]).scale(1 / length));
  // Two more on each side, as a parabola would go on
  const extend = (near: Vector3d, next: Vector3d) => Vector3d.createAdd2Scaled(near, 2, next, -1);
  for (let i = 0; i < 2; i++) {
    slopes.unshift(extend(slopes[0], slopes[1] ?? slopes[0]));
    slopes.push(extend(slopes[slopes.length - 1], slopes[slopes.length - 2]));
  }
  const tangents = points.map((_, i) => {
    const [before2, before, after, after2] = slopes.slice(i, i + 4);
    const weightBefore = after.distance(after2);
    const weightAfter = before2.distance(before);
    const sum = weightBefore + weightAfter;
    const share = sum > 1.0e-12 ? weightAfter / sum : 0.5;
    return before.interpolate(share, after);
  });
  const poles = [points[0]];
  const knots = [0, 0, 0];
  for (const [i, length] of lengths.entries()) {
    const end = points[i + 1];
    poles.push(points[i].plusScaled(tangents[i], length / 3), end.plusScaled(tangents[i + 1], -length / 3), end);
    const knot = knots[knots.length - 1] + length;
    knots.push(knot, knot, knot);
  }
  return BSplineCurve3d.create(poles, knots, 4);
}
