import { smallAngleRadians, smallAngleRadiansSquared, smallFloatingPoint, smallMetricDistance } from "./tolerances.ts";
import type { AngleProps } from "./XYZProps.ts";

/** Cosine and sine of an angle, with the angle itself. */
export interface TrigValues {
  c: number;
  s: number;
  radians: number;
}

/** An angle. It remembers the degrees it was made from, so that stored values come back unchanged. */
export class Angle {
  static readonly piRadians: number = Math.PI;
  static readonly pi2Radians: number = 2 * Math.PI;
  static readonly piOver2Radians: number = 0.5 * Math.PI;
  static readonly pi3Over2Radians: number = 1.5 * Math.PI;
  /** Multiplies radians into degrees. */
  static readonly degreesPerRadian: number = 180 / Math.PI;
  /** Multiplies degrees into radians. */
  static readonly radiansPerDegree: number = Math.PI / 180;

  // A first value keeps the engine from boxing the number.
  private _radians = 0;
  private _degrees: number | undefined;

  private constructor(radians: number, degrees?: number) {
    this._radians = radians;
    this._degrees = degrees;
  }

  static createRadians(radians: number): Angle {
    return new Angle(radians);
  }

  static createDegrees(degrees: number): Angle {
    return new Angle(Angle.degreesToRadians(degrees), degrees);
  }

  /** The angle within which two directions count as the same. */
  static createSmallAngle(): Angle {
    return new Angle(smallAngleRadians);
  }

  static fromJSON(json?: AngleProps, defaultValRadians?: number): Angle {
    const angle = new Angle(0);
    angle.setFromJSON(json, defaultValRadians);
    return angle;
  }

  get radians(): number {
    return this._radians;
  }

  get degrees(): number {
    return this._degrees ?? Angle.radiansToDegrees(this._radians);
  }

  setRadians(radians: number): void {
    this._radians = radians;
    this._degrees = undefined;
  }

  setDegrees(degrees: number): void {
    this._radians = Angle.degreesToRadians(degrees);
    this._degrees = degrees;
  }

  /** Takes the default where the JSON holds no angle; a bare 0 counts as none, while `{ degrees: 0 }` is zero. */
  setFromJSON(json?: AngleProps, defaultValRadians?: number): void {
    if (json instanceof Angle) {
      this._radians = json._radians;
      this._degrees = json._degrees;
      return;
    }
    this.setRadians(defaultValRadians || 0);
    if (!json) return;
    if (typeof json === "number") {
      this.setDegrees(json);
      return;
    }
    const { degrees, _degrees, radians, _radians } = json as Record<string, unknown>;
    if (typeof degrees === "number") this.setDegrees(degrees);
    else if (typeof _degrees === "number") this.setDegrees(_degrees);
    else if (typeof radians === "number") this.setRadians(radians);
    else if (typeof _radians === "number") this.setRadians(_radians);
  }

  toJSON(): AngleProps {
    return { degrees: this.degrees };
  }

  clone(): Angle {
    return new Angle(this._radians, this._degrees);
  }

  cloneScaled(factor: number): Angle {
    return new Angle(this._radians * factor);
  }

  cos(): number {
    return Math.cos(this._radians);
  }

  sin(): number {
    return Math.sin(this._radians);
  }

  get isAlmostZero(): boolean {
    return Math.abs(this._radians) <= smallAngleRadians;
  }

  get isFullCircle(): boolean {
    return Angle.isFullCircleRadians(this._radians);
  }

  /** Whether this, as a latitude, is at a pole. */
  get isAlmostNorthOrSouthPole(): boolean {
    return Angle.isAlmostEqualRadiansNoPeriodShift(Math.abs(this._radians), Angle.piOver2Radians);
  }

  isAlmostEqualNoPeriodShift(other: Angle): boolean {
    return Angle.isAlmostEqualRadiansNoPeriodShift(this._radians, other._radians);
  }

  static degreesToRadians(degrees: number): number {
    return degrees * Angle.radiansPerDegree;
  }

  /** Measures from the nearest quarter turn, so that multiples of 90 degrees come out exact. */
  static radiansToDegrees(radians: number): number {
    if (radians < 0) return -Angle.radiansToDegrees(-radians);
    const pi = Math.PI;
    if (radians <= 0.25 * pi) return Angle.degreesPerRadian * radians;
    if (radians < 0.75 * pi) return 90 + 180 * ((radians - 0.5 * pi) / pi);
    if (radians <= 1.25 * pi) return 180 + 180 * ((radians - pi) / pi);
    if (radians <= 1.75 * pi) return 270 + 180 * ((radians - 1.5 * pi) / pi);
    return 360 + 180 * ((radians - 2 * pi) / pi);
  }

  /** The same direction in [0, 360]: negative multiples of 360 give 360, the others 0. */
  static adjustDegrees0To360(degrees: number): number {
    return adjustToPeriod(degrees, 360);
  }

  /** The same direction in [-180, 180]. */
  static adjustDegreesSigned180(degrees: number): number {
    return adjustToSignedPeriod(degrees, 360);
  }

  /** The same direction in [0, 2π]: negative multiples of 2π give 2π, the others 0. */
  static adjustRadians0To2Pi(radians: number): number {
    return adjustToPeriod(radians, Angle.pi2Radians);
  }

  /** The same direction in [-π, π]. */
  static adjustRadiansMinusPiPlusPi(radians: number): number {
    return adjustToSignedPeriod(radians, Angle.pi2Radians);
  }

  static isAlmostEqualRadiansAllowPeriodShift(
    radiansA: number,
    radiansB: number,
    radianTol: number = smallAngleRadians,
  ): boolean {
    const delta = Math.abs(radiansA - radiansB);
    if (delta <= radianTol) return true;
    const turns = Math.round(delta / Angle.pi2Radians);
    return Math.abs(delta - turns * Angle.pi2Radians) <= radianTol;
  }

  static isAlmostEqualRadiansNoPeriodShift(
    radiansA: number,
    radiansB: number,
    radianTol: number = smallAngleRadians,
  ): boolean {
    return Math.abs(radiansA - radiansB) <= radianTol;
  }

  /** Whether the angle, in either direction, is a full turn or more. */
  static isFullCircleRadians(radians: number): boolean {
    return Math.abs(radians) >= Angle.pi2Radians - smallAngleRadians;
  }

  /** Snaps a sine or cosine to 0, ±0.5 or ±1 when it is within the tolerance of one of them. */
  static cleanupTrigValue(value: number, tolerance: number = smallFloatingPoint): number {
    const size = Math.abs(value);
    if (size <= tolerance) return 0;
    if (Math.abs(size - 0.5) <= tolerance) return value < 0 ? -0.5 : 0.5;
    if (Math.abs(size - 1) <= tolerance) return value < 0 ? -1 : 1;
    return value;
  }

  /**
   * The angle A from the cosine and sine of 2A, both times the same positive factor.
   * A pair shorter than the metric tolerance gives the zero angle.
   */
  static trigValuesToHalfAngleTrigValues(rCos2A: number, rSin2A: number): TrigValues {
    const r = Math.sqrt(rCos2A * rCos2A + rSin2A * rSin2A);
    if (r < smallMetricDistance) return { c: 1, s: 0, radians: 0 };
    const cos2A = rCos2A / r;
    const sin2A = rSin2A / r;
    let c: number;
    let s: number;
    if (cos2A >= 0) {
      c = Math.sqrt(0.5 * (1 + cos2A));
      s = sin2A / (2 * c);
    } else {
      s = Math.sqrt(0.5 * (1 - cos2A));
      if (!(sin2A > 0)) s = -s;
      c = sin2A / (2 * s);
    }
    return { c, s, radians: Math.atan2(s, c) };
  }

  /**
   * The angle A that turns two conjugate vectors U and V of an ellipse, given by their dot products, into its
   * perpendicular axes U·cos A + V·sin A and V·cos A − U·sin A.
   * @param favorZero leave vectors that are perpendicular already as they are, even when V is the longer one
   */
  static dotProductsToHalfAngleTrigValues(
    dotUU: number,
    dotVV: number,
    dotUV: number,
    favorZero: boolean = true,
  ): TrigValues {
    const rCos2A = dotUU - dotVV;
    const rSin2A = 2 * dotUV;
    const r = Math.sqrt(rCos2A * rCos2A + rSin2A * rSin2A);
    if (r === 0 || (favorZero && Angle.isPerpendicularDotSet(dotUU, dotVV, dotUV))) return { c: 1, s: 0, radians: 0 };
    // Unit size, so that small ellipses are turned as exactly as large ones.
    return Angle.trigValuesToHalfAngleTrigValues(rCos2A / r, rSin2A / r);
  }

  /** Whether two vectors with these dot products are perpendicular. */
  static isPerpendicularDotSet(dotUU: number, dotVV: number, dotUV: number): boolean {
    return dotUV * dotUV <= smallAngleRadiansSquared * dotUU * dotVV;
  }

  /**
   * The angle from U to V in (-π, π], counterclockwise positive as seen from the tip of the up vector.
   * @param adjustToPositive give the angle in [0, 2π) instead
   */
  static orientedRadiansBetweenVectorsXYZ(
    ux: number,
    uy: number,
    uz: number,
    vx: number,
    vy: number,
    vz: number,
    upVectorX: number,
    upVectorY: number,
    upVectorZ: number,
    adjustToPositive: boolean = false,
  ): number {
    const x = uy * vz - uz * vy;
    const y = uz * vx - ux * vz;
    const z = ux * vy - uy * vx;
    const radians = Math.atan2(Math.sqrt(x * x + y * y + z * z), ux * vx + uy * vy + uz * vz);
    if (x * upVectorX + y * upVectorY + z * upVectorZ >= 0) return radians;
    if (!adjustToPositive) return -radians;
    const positive = Angle.pi2Radians - radians;
    return positive < Angle.pi2Radians ? positive : 0;
  }
}

function adjustToPeriod(value: number, period: number): number {
  if (value >= 0) return value < period ? value : value - Math.floor(value / period) * period;
  return value < 0 ? period - adjustToPeriod(-value, period) : 0;
}

function adjustToSignedPeriod(value: number, period: number): number {
  const half = 0.5 * period;
  if (Math.abs(value) <= half) return value;
  if (value > 0) return value - (1 + Math.floor((value - half) / period)) * period;
  return value < 0 ? -adjustToSignedPeriod(-value, period) : 0;
}
