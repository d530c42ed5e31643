import { Angle } from "./Angle.ts";
import { Geometry } from "./Geometry.ts";
import type { AngleSweepProps } from "./XYZProps.ts";

/**
 * An interval of directions: counterclockwise when the end is above the start, else clockwise, and never more than
 * a full turn. Fraction 0 is its start, fraction 1 its end.
 */
export class AngleSweep {
  // First values keep the engine from boxing the numbers.
  private _radians0 = 0;
  private _radians1 = 0;

  private constructor(startRadians: number = 0, endRadians: number = Angle.pi2Radians) {
    this._radians0 = startRadians;
    this._radians1 = endRadians;
  }

  static createStartEndRadians(startRadians?: number, endRadians?: number, result?: AngleSweep): AngleSweep {
    const sweep = result ?? new AngleSweep();
    sweep.setStartEndRadians(startRadians, endRadians);
    return sweep;
  }

  /** The counterclockwise full circle from an angle. */
  static create360(startRadians: number = 0, result?: AngleSweep): AngleSweep {
    return AngleSweep.createStartEndRadians(startRadians, startRadians + Angle.pi2Radians, result);
  }

  /** Returns the sweep from the south pole to the north pole. */
  static createFullLatitude(result?: AngleSweep): AngleSweep {
    return AngleSweep.createStartEndRadians(-Angle.piOver2Radians, Angle.piOver2Radians, result);
  }

  /** A copy of a sweep, the sweep from 0 to an angle, or without either the full circle. */
  static create(data?: AngleSweep | Angle): AngleSweep {
    if (data instanceof AngleSweep) return data.clone();
    return AngleSweep.createStartEndRadians(0, data?.radians);
  }

  static fromJSON(json?: AngleSweepProps | AngleSweep): AngleSweep {
    const sweep = new AngleSweep();
    sweep.setFromJSON(json);
    return sweep;
  }

  get startRadians(): number {
    return this._radians0;
  }

  get endRadians(): number {
    return this._radians1;
  }

  /** Negative for a clockwise sweep. */
  get sweepRadians(): number {
    return this._radians1 - this._radians0;
  }

  get startDegrees(): number {
    return Angle.radiansToDegrees(this._radians0);
  }

  get endDegrees(): number {
    return Angle.radiansToDegrees(this._radians1);
  }

  /** Negative for a clockwise sweep. */
  get sweepDegrees(): number {
    return Angle.radiansToDegrees(this.sweepRadians);
  }

  get startAngle(): Angle {
    return Angle.createRadians(this._radians0);
  }

  get endAngle(): Angle {
    return Angle.createRadians(this._radians1);
  }

  /** Whether the sweep is counterclockwise; an empty one is. */
  get isCCW(): boolean {
    return this._radians1 >= this._radians0;
  }

  get isFullCircle(): boolean {
    return Angle.isFullCircleRadians(this.sweepRadians);
  }

  get isEmpty(): boolean {
    return Angle.isAlmostEqualRadiansNoPeriodShift(this._radians0, this._radians1);
  }

  /** A full turn or more becomes exactly one turn in the same direction. */
  setStartEndRadians(startRadians: number = 0, endRadians: number = Angle.pi2Radians): void {
    const delta = endRadians - startRadians;
    this._radians0 = startRadians;
    this._radians1 = Angle.isFullCircleRadians(delta) ? startRadians + Math.sign(delta) * Angle.pi2Radians : endRadians;
  }

  setStartEndDegrees(startDegrees: number = 0, endDegrees: number = 360): void {
    this.setStartEndRadians(Angle.degreesToRadians(startDegrees), Angle.degreesToRadians(endDegrees));
  }

  setFrom(other: AngleSweep): void {
    this._radians0 = other._radians0;
    this._radians1 = other._radians1;
  }

  /** Reads a sweep, a pair of degrees, or a record with a pair of degrees or radians; all else gives the full circle. */
  setFromJSON(json?: AngleSweepProps | AngleSweep): void {
    if (json instanceof AngleSweep) {
      this.setFrom(json);
      return;
    }
    const { degrees, radians } = (json || {}) as { degrees?: unknown; radians?: unknown };
    if (Geometry.isNumberArray(degrees, 2)) this.setStartEndDegrees(degrees[0], degrees[1]);
    else if (Geometry.isNumberArray(radians, 2)) this.setStartEndRadians(radians[0], radians[1]);
    else if (Geometry.isNumberArray(json, 2)) this.setStartEndDegrees(json[0], json[1]);
    else this.setStartEndRadians();
  }

  toJSON(): AngleSweepProps {
    return [this.startDegrees, this.endDegrees];
  }

  clone(): AngleSweep {
    return new AngleSweep(this._radians0, this._radians1);
  }

  /** Both ends turned back by an angle. */
  cloneMinusRadians(radians: number): AngleSweep {
    return new AngleSweep(this._radians0 - radians, this._radians1 - radians);
  }

  /**
   * The rest of the circle, in the same direction from this end to this start.
   * @param reverseDirection go from this start to this end instead, the other way round
   */
  cloneComplement(reverseDirection: boolean = false, result?: AngleSweep): AngleSweep {
    const turn = this.isCCW ? Angle.pi2Radians : -Angle.pi2Radians;
    return reverseDirection
      ? AngleSweep.createStartEndRadians(this._radians0, this._radians1 - turn, result)
      : AngleSweep.createStartEndRadians(this._radians1, this._radians0 + turn, result);
  }

  clampToFullCircle(result?: AngleSweep): AngleSweep {
    const sweep = Geometry.clampToStartEnd(this.sweepRadians, -Angle.pi2Radians, Angle.pi2Radians);
    return AngleSweep.createStartEndRadians(this._radians0, this._radians0 + sweep, result);
  }

  fractionToRadians(fraction: number): number {
    return Geometry.interpolate(this._radians0, fraction, this._radians1);
  }

  /** See `radiansToSignedPeriodicFractionStartEnd`; 0 for an empty sweep. */
  radiansToSignedPeriodicFraction(radians: number): number {
    return AngleSweep.radiansToSignedPeriodicFractionStartEnd(radians, this._radians0, this._radians1, 0);
  }

  /**
   * The fraction of an angle, above 1 when it is outside the sweep.
   * @param allowNegative give angles before the start, up to halfway round to the end, negative fractions instead
   */
  radiansToSignedFraction(radians: number, allowNegative: boolean = false): number {
    return allowNegative
      ? this.radiansToSignedPeriodicFraction(radians)
      : AngleSweep.radiansToPositivePeriodicFractionStartEnd(radians, this._radians0, this._radians1);
  }

  /** Replaces every angle by its positive periodic fraction. */
  radiansArrayToPositivePeriodicFractions(radians: NumberList): void {
    const { _radians0, _radians1 } = this;
    const toFraction = AngleSweep.radiansToPositivePeriodicFractionStartEnd;
    if ("atUncheckedIndex" in radians) {
      for (let i = 0; i < radians.length; i++) {
        radians.setAtUncheckedIndex(i, toFraction(radians.atUncheckedIndex(i), _radians0, _radians1));
      }
    } else {
      for (let i = 0; i < radians.length; i++) radians[i] = toFraction(radians[i], _radians0, _radians1);
    }
  }

  isRadiansInSweep(radians: number, allowPeriodShift: boolean = true): boolean {
    return AngleSweep.isRadiansInStartEnd(radians, this._radians0, this._radians1, allowPeriodShift);
  }

  /** Whether both turn the same way, with starts and sweeps that are the same except for whole turns. */
  isAlmostEqualAllowPeriodShift(other: AngleSweep, radianTol: number = Geometry.smallAngleRadians): boolean {
    return (
      this.isCCW === other.isCCW &&
      Angle.isAlmostEqualRadiansAllowPeriodShift(this._radians0, other._radians0, radianTol) &&
      Angle.isAlmostEqualRadiansAllowPeriodShift(this.sweepRadians, other.sweepRadians, radianTol)
    );
  }

  /** The angle at a fraction; when `signed`, reduced to [−π, π]. */
  static fractionToSignedPeriodicFractionStartEnd(
    fraction: number,
    radians0: number,
    radians1: number,
    signed: boolean,
  ): number {
    const radians = Geometry.interpolate(radians0, fraction, radians1);
    return signed ? Angle.adjustRadiansMinusPiPlusPi(radians) : radians;
  }

  /**
   * Where an angle, shifted by whole turns, is in a sweep: 0 at the start, 1 at the end. The rest of the circle is
   * shared out in the middle: its half next to the start is below 0, the other one above 1. An angle within the
   * angle tolerance of an end counts as that end.
   */
  static radiansToSignedPeriodicFractionStartEnd(
    radians: number,
    radians0: number,
    radians1: number,
    zeroSweepDefault: number,
  ): number {
    const sweep = radians1 - radians0;
    const size = Math.abs(sweep);
    if (size <= Geometry.smallAngleRadians) return zeroSweepDefault;
    const fraction = (radians - radians0) / sweep;
    if (fraction >= 0 && fraction <= 1) return fraction;
    // How far the angle is along the sweep, counted from the start
    const along = Geometry.modulo(fraction * size, Angle.pi2Radians);
    if (along <= size) return along / size;
    const beyondEnd = along - size;
    const beforeStart = Angle.pi2Radians - along;
    if (beyondEnd <= beforeStart) return beyondEnd <= Geometry.smallAngleRadians ? 1 : along / size;
    return beforeStart <= Geometry.smallAngleRadians ? 0 : -beforeStart / size;
  }

  /** Where an angle is in a sweep: 0 at the start, 1 at the end, above 1 for all angles outside. */
  static radiansToPositivePeriodicFractionStartEnd(
    radians: number,
    radians0: number,
    radians1: number,
    zeroSweepDefault: number = 0,
  ): number {
    const none = Geometry.largeCoordinateResult;
    const fraction = AngleSweep.radiansToSignedPeriodicFractionStartEnd(radians, radians0, radians1, none);
    if (fraction === none) return zeroSweepDefault;
    return fraction < 0 ? fraction + Angle.pi2Radians / Math.abs(radians1 - radians0) : fraction;
  }

  /** Whether an angle is in a sweep, ends included. */
  static isRadiansInStartEnd(
    radians: number,
    radians0: number,
    radians1: number,
    allowPeriodShift: boolean = true,
  ): boolean {
    if ((radians - radians0) * (radians - radians1) <= 0) return true;
    if (radians0 === radians1) {
      return allowPeriodShift
        ? Angle.isAlmostEqualRadiansAllowPeriodShift(radians, radians0)
        : Angle.isAlmostEqualRadiansNoPeriodShift(radians, radians0);
    }
    return (
      allowPeriodShift && AngleSweep.radiansToPositivePeriodicFractionStartEnd(radians, radians0, radians1, 1000) <= 1
    );
  }
}

/** An array of numbers, or a packed one that is read and written by index. */
export type NumberList =
  | number[]
  | Float64Array
  | {
      readonly length: number;
      atUncheckedIndex(index: number): number;
      setAtUncheckedIndex(index: number, value: number): void;
    };
