/*
 * Records the radii, bearings and length asked for, each of which may be left undefined, and can
 * test whether a full set agrees. That test borrows the length formula of TransitionSpiral3d,
 * which imports this class only as a type, so the two modules form no cycle at run time.
 */
import type { Angle } from "#geometry/foundation/Angle.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { TransitionSpiral3d } from "./TransitionSpiral3d.ts";

/** What a designer asked of a spiral. A radius of 0 is a straight end. */
export class TransitionConditionalProperties {
  radius0?: number;
  radius1?: number;
  bearing0?: Angle;
  bearing1?: Angle;
  curveLength?: number;

  constructor(radius0?: number, radius1?: number, bearing0?: Angle, bearing1?: Angle, curveLength?: number) {
    this.radius0 = radius0;
    this.radius1 = radius1;
    this.bearing0 = bearing0;
    this.bearing1 = bearing1;
    this.curveLength = curveLength;
  }

  clone(): TransitionConditionalProperties {
    // Angles are cloned because the constructor keeps the objects it is given.
    return new TransitionConditionalProperties(
      this.radius0,
      this.radius1,
      this.bearing0?.clone(),
      this.bearing1?.clone(),
      this.curveLength,
    );
  }

  numDefinedProperties(): number {
    const { radius0, radius1, bearing0, bearing1, curveLength } = this;
    return [radius0, radius1, bearing0, bearing1, curveLength].filter((value) => value !== undefined).length;
  }

  /** Whether all are given and agree. */
  getIsValidCompleteSet(): boolean {
    const { radius0, radius1, bearing0, bearing1, curveLength } = this;
    // Radii are compared with undefined, since 0 is a valid radius.
    if (radius0 === undefined || radius1 === undefined || !bearing0 || !bearing1 || curveLength === undefined) {
      return false;
    }
    // The sweep isn't reduced to one turn. Radii 0 and 100 with bearings 0 and 0.5 need a length
    // of 100. Where the end curvatures cancel out, no length passes.
    const sweep = bearing1.radians - bearing0.radians;
    const length = TransitionSpiral3d.radiusRadiusSweepRadiansToArcLength(radius0, radius1, sweep);
    return length !== undefined && Geometry.isSameCoordinate(curveLength, length);
  }

  isAlmostEqual(other?: TransitionConditionalProperties): boolean {
    if (!other) return false;
    const isSameNumber = (a: number | undefined, b: number | undefined) =>
      a === undefined || b === undefined ? a === b : Geometry.isSameCoordinate(a, b);
    // Bearings a full turn apart differ here, as they change the sweep and so the length.
    const isSameAngle = (a: Angle | undefined, b: Angle | undefined) =>
      a === undefined || b === undefined ? a === b : a.isAlmostEqualNoPeriodShift(b);
    return (
      isSameNumber(this.radius0, other.radius0) &&
      isSameNumber(this.radius1, other.radius1) &&
      isSameAngle(this.bearing0, other.bearing0) &&
      isSameAngle(this.bearing1, other.bearing1) &&
      isSameNumber(this.curveLength, other.curveLength)
    );
  }

  /** Scales the lengths. Bearings stay. */
  applyScaleFactor(scale: number): void {
    // A set that agrees still does after scaling, even by a negative factor: curvatures shrink as
    // the length grows, leaving the sweep unchanged.
    if (this.radius0 !== undefined) this.radius0 *= scale;
    if (this.radius1 !== undefined) this.radius1 *= scale;
    if (this.curveLength !== undefined) this.curveLength *= scale;
  }
}
