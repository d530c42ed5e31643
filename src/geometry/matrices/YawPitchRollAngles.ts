import { Angle } from "#geometry/foundation/Angle.ts";
import type { AngleProps } from "#geometry/foundation/XYZProps.ts";
import { Matrix3d } from "./Matrix3d.ts";

/** A missing angle is 0. */
export interface YawPitchRollProps {
  readonly yaw?: AngleProps;
  readonly pitch?: AngleProps;
  readonly roll?: AngleProps;
}

/**
 * An orientation by three turns, as of a ship: roll about x first, then pitch, which lifts x towards z, then yaw about
 * z. Yaw is the azimuth of the turned x axis and pitch its elevation.
 */
export class YawPitchRollAngles {
  yaw: Angle;
  pitch: Angle;
  roll: Angle;

  /** Takes over the angles; a missing one is 0. */
  constructor(
    yaw: Angle = Angle.createRadians(0),
    pitch: Angle = Angle.createRadians(0),
    roll: Angle = Angle.createRadians(0),
  ) {
    this.yaw = yaw;
    this.pitch = pitch;
    this.roll = roll;
  }

  static createDegrees(yaw: number, pitch: number, roll: number): YawPitchRollAngles {
    return new YawPitchRollAngles(Angle.createDegrees(yaw), Angle.createDegrees(pitch), Angle.createDegrees(roll));
  }

  static fromJSON(json?: YawPitchRollProps | null): YawPitchRollAngles {
    return new YawPitchRollAngles(Angle.fromJSON(json?.yaw), Angle.fromJSON(json?.pitch), Angle.fromJSON(json?.roll));
  }

  toJSON(): YawPitchRollProps {
    return { yaw: this.yaw.toJSON(), pitch: this.pitch.toJSON(), roll: this.roll.toJSON() };
  }

  /** The angles of a rotation, with a pitch from -90 to 90 degrees; `undefined` for any other matrix. */
  static createFromMatrix3d(matrix: Matrix3d, result?: YawPitchRollAngles): YawPitchRollAngles | undefined {
    if (!matrix.isRigid()) return undefined;
    const coffs = matrix.coffs;
    const level = Math.hypot(coffs[0], coffs[3]);
    // With x straight up or down, yaw and roll turn about the same axis: yaw takes it all.
    const yaw = level < 1.0e-12 ? Math.atan2(-coffs[1], coffs[4]) : Math.atan2(coffs[3], coffs[0]);
    const c = Math.cos(yaw);
    const s = Math.sin(yaw);
    // From what is left after undoing yaw, so that an inexact yaw near there is made good by roll.
    const roll = Math.atan2(s * coffs[2] - c * coffs[5], c * coffs[4] - s * coffs[1]);
    const angles = result ?? new YawPitchRollAngles();
    angles.yaw.setRadians(yaw);
    angles.pitch.setRadians(Math.atan2(coffs[6], level));
    angles.roll.setRadians(roll);
    return angles;
  }

  toMatrix3d(result?: Matrix3d): Matrix3d {
    const cz = this.yaw.cos();
    const sz = this.yaw.sin();
    const cy = this.pitch.cos();
    const sy = this.pitch.sin();
    const cx = this.roll.cos();
    const sx = this.roll.sin();
    return Matrix3d.createRowValues(
      cz * cy,
      -(sz * cx + cz * sy * sx),
      sz * sx - cz * sy * cx,
      sz * cy,
      cz * cx - sz * sy * sx,
      -(cz * sx + sz * sy * cx),
      sy,
      cy * sx,
      cy * cx,
      result,
    );
  }

  /** Whether all angles are 0, or with `allowPeriodShift` whole turns. */
  isIdentity(allowPeriodShift: boolean = true): boolean {
    const isSame = allowPeriodShift
      ? Angle.isAlmostEqualRadiansAllowPeriodShift
      : Angle.isAlmostEqualRadiansNoPeriodShift;
    return isSame(this.yaw.radians, 0) && isSame(this.pitch.radians, 0) && isSame(this.roll.radians, 0);
  }

  /** Whether all angles are the same up to whole turns. */
  isAlmostEqual(other: YawPitchRollAngles): boolean {
    return (
      Angle.isAlmostEqualRadiansAllowPeriodShift(this.yaw.radians, other.yaw.radians) &&
      Angle.isAlmostEqualRadiansAllowPeriodShift(this.pitch.radians, other.pitch.radians) &&
      Angle.isAlmostEqualRadiansAllowPeriodShift(this.roll.radians, other.roll.radians)
    );
  }
}
