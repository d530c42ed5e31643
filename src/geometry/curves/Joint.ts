import { AngleSweep } from "#geometry/foundation/AngleSweep.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import type { Ray3d } from "#geometry/planes/Ray3d.ts";
import { Arc3d } from "./Arc3d.ts";
import type { CurveLocationDetailPair } from "./CurveLocationDetailPair.ts";
import type { CurvePrimitive } from "./CurvePrimitive.ts";
import { LineSegment3d } from "./LineSegment3d.ts";
import { LineString3d } from "./LineString3d.ts";

/**
 * What happens at a vertex when a chain is offset: which offset curve arrives and which leaves, where they are cut, and
 * what fills the corner. Linked joints share the curve between them.
 */
export class Joint {
  /** The offset curve that arrives; none at the start of an open chain. */
  curve0?: CurvePrimitive;
  /** The offset curve that leaves; none at the end of an open chain. */
  curve1?: CurvePrimitive;
  /** Where `curve0` ends; at its own end unless set. */
  fraction0?: number;
  /** Where `curve1` begins. Unless set, the curve is left out. */
  fraction1?: number;
  /** What fills the corner. */
  jointCurve?: CurvePrimitive;
  nextJoint?: Joint;
  previousJoint?: Joint;

  constructor(curve0?: CurvePrimitive, curve1?: CurvePrimitive) {
    this.curve0 = curve0;
    this.curve1 = curve1;
  }

  /** The arc round a center from the origin of one ray to that of the other; `undefined` unless both are as far away. */
  static constructArc(ray0: Ray3d, center: Point3d | undefined, ray1: Ray3d): Arc3d | undefined {
    if (!center || !Geometry.isSameCoordinate(center.distance(ray0.origin), center.distance(ray1.origin))) {
      return undefined;
    }
    const radians = ray0.direction.angleToXY(ray1.direction).radians;
    const vector0 = center.vectorTo(ray0.origin);
    return Arc3d.create(center, vector0, vector0.rotate90CCWXY(), AngleSweep.createStartEndRadians(0, radians));
  }

  /** Puts one joint after the other, and gives both the curve between them when one of them has it. */
  static link(joint0: Joint, joint1?: Joint): void {
    joint0.nextJoint = joint1;
    if (!joint1) return;
    joint1.previousJoint = joint0;
    joint1.curve0 ??= joint0.curve1;
    joint0.curve1 ??= joint1.curve0;
  }

  /** Where the next joint cuts the curve between the two. */
  nextJointFraction0(defaultFraction: number): number {
    return this.nextJoint?.fraction0 ?? defaultFraction;
  }

  /** Visits each joint once, also those of a closed chain. False when the callback stopped the walk. */
  static visitJointsOnChain(start: Joint | undefined, callback: (joint: Joint) => boolean): boolean {
    const visited = new Set<Joint>();
    for (let joint = start; joint && !visited.has(joint); joint = joint.nextJoint) {
      visited.add(joint);
      if (!callback(joint)) return false;
    }
    return true;
  }

  /** Appends the offset curves of the whole chain, cut and joined. */
  static collectCurvesFromChain(start: Joint | undefined, destination: CurvePrimitive[]): void {
    Joint.visitJointsOnChain(start, (joint) => {
      Joint.adjustJointToPrimitives(joint);
      Joint.collectPrimitive(destination, joint.jointCurve);
      Joint.collectPrimitive(destination, joint.cloneKeptPiece());
      return true;
    });
  }

  /** Like `collectCurvesFromChain`, as strokes. */
  static collectStrokesFromChain(start: Joint | undefined, destination: LineString3d): void {
    Joint.visitJointsOnChain(start, (joint) => {
      joint.jointCurve?.emitStrokes(destination);
      joint.cloneKeptPiece()?.emitStrokes(destination);
      return true;
    });
  }

  /** What is left of `curve1` between this joint and the next; `undefined` when they have used it up. */
  private cloneKeptPiece(): CurvePrimitive | undefined {
    const { curve1, fraction1 } = this;
    if (!curve1 || fraction1 === undefined) return undefined;
    const end = this.nextJointFraction0(1);
    if (fraction1 === 0 && end === 1) return curve1.clone();
    return fraction1 < end ? curve1.clonePartialCurve(fraction1, end) : undefined;
  }

  /** Appends a curve, with a segment before it when it doesn't start where the last one ends. */
  static collectPrimitive(destination: CurvePrimitive[], primitive?: CurvePrimitive): void {
    if (!primitive) return;
    const end = destination.at(-1)?.endPoint();
    const start = primitive.startPoint();
    if (end && !end.isAlmostEqual(start)) destination.push(LineSegment3d.createCapture(end, start));
    destination.push(primitive);
  }

  /** Moves the ends of a polyline that fills the corner to the curves that it joins. */
  static adjustJointToPrimitives(joint: Joint): void {
    const { jointCurve, curve0, curve1 } = joint;
    if (!(jointCurve instanceof LineString3d)) return;
    const { packedPoints: points } = jointCurve;
    if (curve0) points.setAtCheckedPointIndex(0, curve0.fractionToPoint(joint.fraction0 ?? 1));
    if (curve1) points.setAtCheckedPointIndex(points.length - 1, curve1.fractionToPoint(joint.fraction1 ?? 0));
  }

  /** The intersection whose fractions are closest to two given ones; -1 when there is none. */
  selectIntersectionIndexByFraction(
    fractionA: number,
    fractionB: number,
    intersections: readonly CurveLocationDetailPair[],
  ): number {
    let best = -1;
    let smallest = Number.POSITIVE_INFINITY;
    for (const [i, { detailA, detailB }] of intersections.entries()) {
      const difference = Math.abs(detailA.fraction - fractionA) + Math.abs(detailB.fraction - fractionB);
      if (difference >= smallest) continue;
      best = i;
      smallest = difference;
    }
    return best;
  }
}
