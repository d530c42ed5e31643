/*
 * Offsets each curve on its own and then mends the corners. Every offset piece gets a joint in
 * front of it, which records where the piece before ends, where this one starts and what curve, if
 * any, goes between. The joints are linked in order, in a ring when the chain is closed, and the
 * result is collected by following the links from the first one. All fractions must therefore be
 * settled before the collecting starts.
 */
import type { Arc3d } from "#geometry/curves/Arc3d.ts";
import { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import type { CurveChain } from "#geometry/curves/chains/CurveChain.ts";
import { Loop } from "#geometry/curves/chains/Loop.ts";
import { Path } from "#geometry/curves/chains/Path.ts";
import { Joint } from "#geometry/curves/Joint.ts";
import { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import { LineString3d } from "#geometry/curves/LineString3d.ts";
import { OffsetOptions } from "#geometry/curves/OffsetOptions.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import { CurveCurve } from "#geometry/intersections/CurveCurve.ts";

/** A curve of the offset, with the corner of the original before it. */
interface OffsetPiece {
  readonly curve: CurvePrimitive;
  /**
   * Where the original curve starts. An arc that fills the gap before the piece is built from this
   * point.
   */
  readonly corner: Point3d;
}

/**
 * The curve at a distance to the left of a curve or chain, as seen in the xy plane. At corners the pieces are cut, extended
 * or joined by arcs or edges, as the options say. `undefined` when nothing is left.
 */
export function constructCurveXYOffset(
  curves: CurvePrimitive | CurveChain,
  offsetDistanceOrOptions: number | OffsetOptions,
): CurvePrimitive | CurveChain | undefined {
  const options = OffsetOptions.create(offsetDistanceOrOptions);
  const pieces = curves.collectCurvePrimitives(undefined, true, true).flatMap((curve): OffsetPiece[] => {
    const corner = curve.startPoint();
    return [curve.constructOffsetXY(options) ?? []].flat().map((offset) => ({ curve: offset, corner }));
  });
  if (pieces.length === 0) return undefined;
  // A single curve is never closed here, even if its ends meet; a `Loop` is closed even with one
  // piece.
  const isClosed =
    curves instanceof Loop || (pieces.length > 1 && !(curves instanceof CurvePrimitive) && isChainClosed(curves));
  const joints: Joint[] = [];
  pieces.forEach(({ curve, corner }, i) => {
    // In a closed chain the first piece follows the last, so joint 0 mends the seam. In an open
    // one it only marks the start.
    const previous = i > 0 ? pieces[i - 1] : isClosed ? pieces.at(-1) : undefined;
    joints.push(previous ? createJoint(previous.curve, curve, corner, options) : createStart(curve));
  });
  joints.forEach((joint, i) => {
    const next = joints.at(i + 1) ?? (isClosed ? joints[0] : undefined);
    if (next) Joint.link(joint, next);
  });
  const result: CurvePrimitive[] = [];
  Joint.collectCurvesFromChain(joints[0], result);
  if (result.length === 0) return undefined;
  if (isClosed) return Loop.createArray(result);
  return result.length === 1 && curves instanceof CurvePrimitive ? result[0] : Path.createArray(result);
}

function isChainClosed({ children }: CurveChain): boolean {
  const end = children.at(-1)?.endPoint();
  return end !== undefined && children[0].startPoint().isAlmostEqual(end);
}

function createStart(curve: CurvePrimitive): Joint {
  const joint = new Joint(undefined, curve);
  joint.fraction1 = 0;
  return joint;
}

/**
 * Settles how two offset pieces meet. Fractions 1 and 0 keep both whole, and stay when the ends
 * touch already or an inside corner has no crossing.
 */
function createJoint(curve0: CurvePrimitive, curve1: CurvePrimitive, corner: Point3d, options: OffsetOptions): Joint {
  const joint = new Joint(curve0, curve1);
  joint.fraction0 = 1;
  joint.fraction1 = 0;
  const end = curve0.fractionToPointAndDerivative(1);
  const start = curve1.fractionToPointAndDerivative(0);
  if (end.origin.isAlmostEqualXY(start.origin)) return joint;
  const turn = end.direction.angleToXY(start.direction).radians;
  // On the outside of the corner, the offset curves leave a gap.
  const opens = turn * options.leftOffsetDistance < 0;
  const { maxExtendedTurnDegrees, transition } = options.joints;
  const mayExtend =
    !opens ||
    (Math.abs(turn) <= Angle.degreesToRadians(maxExtendedTurnDegrees) && isStraight(curve0) && isStraight(curve1));
  if (mayExtend) {
    // Inside corners look for a crossing within the curves, outside ones beyond their ends too.
    // For two segments of length 10, offset by 1 outside a right angle, the fractions become 1.1
    // and -0.1.
    const pairs = CurveCurve.intersectionProjectedXYPairs(undefined, curve0, opens, curve1, opens);
    const pair = pairs.at(joint.selectIntersectionIndexByFraction(1, 0, pairs));
    if (pair && pairs.length > 0) {
      joint.fraction0 = pair.detailA.fraction;
      joint.fraction1 = pair.detailB.fraction;
      return joint;
    }
  }
  if (!opens) return joint;
  const arc = Joint.constructArc(end, corner, start);
  joint.jointCurve = arc && transition === "chamfer" ? createChamfer(arc, turn, maxExtendedTurnDegrees) : arc;
  return joint;
}

function isStraight(curve: CurvePrimitive): boolean {
  return curve instanceof LineSegment3d;
}

/** The polyline whose edges touch the arc, each turning by no more than the limit. */
function createChamfer(arc: Arc3d, turn: number, maxTurnDegrees: number): LineString3d {
  // The clamp keeps each step to 2 radians at most, so the cosine below stays well above zero.
  const count = Math.max(1, Math.ceil(Math.abs(turn) / Geometry.clamp(Angle.degreesToRadians(maxTurnDegrees), 0.1, 2)));
  // Corners lie outside the arc by this factor, so that the edges touch it. A turn of 90° with a
  // limit of 60° gives 2 corners of 45° each, at fractions 0.25 and 0.75 and 1 / cos 22.5° ≈ 1.082
  // radii from the center.
  const scale = 1 / Math.cos(Math.abs(turn) / (2 * count));
  const points = [arc.startPoint()];
  for (let i = 0; i < count; i++) {
    points.push(arc.center.interpolate(scale, arc.fractionToPoint((i + 0.5) / count)));
  }
  points.push(arc.endPoint());
  return LineString3d.createPoints(points);
}
