/*
 * Finds how far points and curves reach along the world axes while they turn around an axis, and
 * grows a box by it. A turning point is a center plus a cosine and a sine part, so its extent has
 * a closed form. A curve is sampled with it, and the greatest reach on each of six sides is then
 * refined by a search. One TurningPoint is reused for the whole curve; its reaches hold until the
 * next update.
 */
import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import { LineString3d } from "#geometry/curves/LineString3d.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range1d } from "#geometry/foundation/Range1d.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import type { Ray3d } from "#geometry/planes/Ray3d.ts";

/** The values of c·cos(θ) + s·sin(θ) while θ goes from 0 to a sweep, which may be negative. */
export function rangeOfRotation(c: number, s: number, sweepRadians: number, result?: Range1d): Range1d {
  const range = Range1d.createNull(result);
  range.extendX(c);
  range.extendX(c * Math.cos(sweepRadians) + s * Math.sin(sweepRadians));
  // The sum equals size·cos(θ − peak), so besides the two ends just the crest at peak and the
  // trough half a turn on can bound it. With c = s = 1 and a sweep of π/2, both ends give 1, the
  // crest at π/4 gives √2 and the trough at 5π/4 is outside: 1 to √2.
  const size = Math.hypot(c, s);
  const peak = Math.atan2(s, c);
  if (isInSweep(peak, sweepRadians)) range.extendX(size);
  if (isInSweep(peak + Math.PI, sweepRadians)) range.extendX(-size);
  return range;
}

function isInSweep(radians: number, sweepRadians: number): boolean {
  const fullTurn = 2 * Math.PI;
  // A negative sweep is mirrored to a positive one, then the angle is brought into one turn from
  // 0. For 3π/2 and a sweep of −π, −3π/2 becomes π/2, which is within π.
  const along = (sweepRadians < 0 ? -radians : radians) % fullTurn;
  return (along < 0 ? along + fullTurn : along) <= Math.abs(sweepRadians);
}

/**
 * Grows a box until it holds all places to which a curve comes while it turns around an axis.
 * @param axis its direction has length 1
 */
export function extendRangeByRotatedCurve(
  range: Range3d,
  curve: CurvePrimitive,
  axis: Ray3d,
  sweepRadians: number,
  transform?: Transform,
): void {
  const turn = new TurningPoint(axis, sweepRadians, transform);
  if (curve instanceof LineSegment3d || curve instanceof LineString3d) {
    // At each moment of the turn a straight edge has its extremes at its ends, so the vertices
    // suffice.
    const count = curve instanceof LineString3d ? curve.numEdges() : 1;
    for (let i = 0; i <= count; i++) turn.extendRange(range, curve.fractionToPoint(i / Math.max(1, count)));
    return;
  }
  // The farthest place along an axis is found closely around the farthest of many.
  const steps = 32;
  const best = new Float64Array(6);
  const reached = new Float64Array(6).fill(-Infinity);
  for (let i = 0; i <= steps; i++) {
    turn.update(curve.fractionToPoint(i / steps));
    for (let side = 0; side < 6; side++) {
      const reach = turn.reaches[side];
      if (!(reach > reached[side])) continue;
      reached[side] = reach;
      best[side] = i / steps;
    }
  }
  for (let side = 0; side < 6; side++) {
    const reachAt = (fraction: number) => {
      turn.update(curve.fractionToPoint(fraction));
      return turn.reaches[side];
    };
    // The search needs a stretch with one peak, so it covers just the neighbouring samples, cut
    // off at the curve's ends.
    const low = Math.max(0, best[side] - 1 / steps);
    const high = Math.min(1, best[side] + 1 / steps);
    reached[side] = Math.max(reached[side], findMaximum(reachAt, low, high));
  }
  range.extendXYZ(-reached[0], -reached[1], -reached[2]);
  range.extendXYZ(reached[3], reached[4], reached[5]);
}

/** How far a point comes along the axes of the world while it turns. */
class TurningPoint {
  /** Towards −x, −y, −z, x, y and z. */
  readonly reaches = new Float64Array(6);
  private readonly _axis: Ray3d;
  private readonly _sweepRadians: number;
  private readonly _transform: Transform | undefined;
  private readonly around = Range1d.createNull();

  constructor(axis: Ray3d, sweepRadians: number, transform?: Transform) {
    this._axis = axis;
    this._sweepRadians = sweepRadians;
    this._transform = transform;
  }

  update(point: Point3d): void {
    const { _axis: axis, _transform: transform } = this;
    const center = axis.projectPointToRay(point);
    const vector0 = center.vectorTo(point);
    // Must come before the transform, which may scale or mirror: the path is a circle in the
    // untransformed space.
    const vector90 = axis.direction.crossProduct(vector0);
    transform?.multiplyPoint3d(center, center);
    transform?.multiplyVector(vector0, vector0);
    transform?.multiplyVector(vector90, vector90);
    for (let i = 0; i < 3; i++) {
      const { low, high } = rangeOfRotation(vector0.at(i), vector90.at(i), this._sweepRadians, this.around);
      // Negated, the low sides are maxima too, so one search serves all six.
      this.reaches[i] = -(center.at(i) + low);
      this.reaches[i + 3] = center.at(i) + high;
    }
  }

  extendRange(range: Range3d, point: Point3d): void {
    this.update(point);
    const { reaches } = this;
    range.extendXYZ(-reaches[0], -reaches[1], -reaches[2]);
    range.extendXYZ(reaches[3], reaches[4], reaches[5]);
  }
}

/** The largest value between two arguments, by golden sections. */
function findMaximum(f: (x: number) => number, low: number, high: number): number {
  const ratio = (Math.sqrt(5) - 1) / 2;
  let a = low;
  let b = high;
  let x = b - ratio * (b - a);
  let y = a + ratio * (b - a);
  let fx = f(x);
  let fy = f(y);
  // The ratio lets one inner point be used again, so a step costs one evaluation. 40 steps shrink
  // the stretch to about 4e-9 of its length.
  for (let i = 0; i < 40; i++) {
    if (fx > fy) {
      b = y;
      y = x;
      fy = fx;
      x = b - ratio * (b - a);
      fx = f(x);
    } else {
      a = x;
      x = y;
      fx = fy;
      y = a + ratio * (b - a);
      fy = f(y);
    }
  }
  return Math.max(fx, fy);
}
