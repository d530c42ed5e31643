import { Vector2d } from "./Point2d.ts";
import { Vector3d } from "./Point3d.ts";
import {
  correctSmallFraction,
  interpolate,
  isSameCoordinate,
  smallAngleRadians,
  smallAngleRadiansSquared,
  smallFloatingPoint,
  smallFraction,
  smallMetricDistance,
  smallMetricDistanceSquared,
} from "./tolerances.ts";
import type { XAndY, XYAndZ } from "./XYZProps.ts";

/** The principal axes. The numbers serve as indices of coordinates and of matrix columns. */
export const AxisIndex = { X: 0, Y: 1, Z: 2 } as const;
export type AxisIndex = (typeof AxisIndex)[keyof typeof AxisIndex];

/** The order in which vectors fill the columns of a frame: the first vector goes to the axis named first. */
export const AxisOrder = { XYZ: 0, YZX: 1, ZXY: 2, XZY: 3, YXZ: 4, ZYX: 5 } as const;
export type AxisOrder = (typeof AxisOrder)[keyof typeof AxisOrder];

const axesByOrder: readonly (readonly AxisIndex[])[] = [
  [0, 1, 2],
  [1, 2, 0],
  [2, 0, 1],
  [0, 2, 1],
  [1, 0, 2],
  [2, 1, 0],
];

/** Where a point lies relative to a polygon. */
export const PolygonLocation = {
  Unknown: 0,
  OnPolygonVertex: 1,
  OnPolygonEdgeInterior: 2,
  InsidePolygon: 3,
  OutsidePolygon: 4,
} as const;
export type PolygonLocation = (typeof PolygonLocation)[keyof typeof PolygonLocation];

/** A list of anything, or a collection that is read by index. */
export type NumberSource = readonly number[] | { readonly length: number; iter(index: number): number };

/** Results of divisions beyond these count as infinite: for coordinates, and for fractions. */
const largeCoordinateResult: number = 1.0e13;
const largeFractionResult: number = 1.0e10;

/**
 * The library's tolerances and its arithmetic on plain numbers.
 * Nothing here throws: what can't be answered gives no value or the caller's default.
 */
export const Geometry = {
  smallMetricDistance,
  smallMetricDistanceSquared,
  smallAngleRadians,
  smallAngleRadiansSquared,
  smallFloatingPoint,
  smallFraction,
  /** `smallAngleRadians` for angles in degrees. */
  smallAngleDegrees: (smallAngleRadians * 180) / Math.PI,
  /** `smallAngleRadians` for angles in arc seconds. */
  smallAngleSeconds: (3600 * smallAngleRadians * 180) / Math.PI,
  /** A Newton iteration on a curve parameter has converged when its relative step is this small. */
  smallNewtonStep: 1.0e-11,
  /** A coordinate that means "unbounded". */
  largeCoordinateResult,
  /** The largest fraction that a guarded division gives. */
  largeFractionResult,

  // Comparisons

  isSameCoordinate,

  /** Whether two lengths, given by their squares, are the same. */
  isSameCoordinateSquared(x: number, y: number): boolean {
    return Math.abs(Math.sqrt(x) - Math.sqrt(y)) <= smallMetricDistance;
  },

  isSmallMetricDistance(distance: number): boolean {
    return Math.abs(distance) <= smallMetricDistance;
  },

  isSmallMetricDistanceSquared(distanceSquared: number): boolean {
    return Math.abs(distanceSquared) <= smallMetricDistanceSquared;
  },

  isDistanceWithinTol(distance: number, tol: number = smallMetricDistance): boolean {
    return Math.abs(distance) <= tol;
  },

  isSameFraction(a: number, b: number): boolean {
    return Math.abs(a - b) <= smallFraction;
  },

  isSmallAngleRadians(value: number): boolean {
    return Math.abs(value) <= smallAngleRadians;
  },

  /** Whether a difference of numbers around one, such as fractions, is only noise. */
  isSmallRelative(value: number): boolean {
    return Math.abs(value) <= smallAngleRadians;
  },

  /** Whether two numbers agree relative to their size; below one the tolerance is absolute. */
  isAlmostEqualNumber(a: number, b: number, tol: number = smallAngleRadians): boolean {
    return Math.abs(a - b) <= tol * Math.max(1, Math.abs(a), Math.abs(b));
  },

  /** `isAlmostEqualNumber` that is false when the first number is absent. */
  isAlmostEqualOptional(a: number | undefined, b: number | undefined, tol?: number): boolean {
    return a !== undefined && b !== undefined && Geometry.isAlmostEqualNumber(a, b, tol);
  },

  isAlmostEqualAnyNumber(a: number, values: NumberSource, tolerance: number = smallAngleRadians): boolean {
    for (let i = 0; i < values.length; i++) {
      const value = "iter" in values ? values.iter(i) : values[i];
      if (Geometry.isAlmostEqualNumber(a, value, tolerance)) return true;
    }
    return false;
  },

  isSamePoint2d(a: XAndY, b: XAndY): boolean {
    return isSameCoordinate(a.x, b.x) && isSameCoordinate(a.y, b.y);
  },

  /** Sorts by x, then by y, without any tolerance. */
  lexicalXYLessThan(a: XAndY, b: XAndY): -1 | 0 | 1 {
    return a.x < b.x ? -1 : a.x > b.x ? 1 : a.y < b.y ? -1 : a.y > b.y ? 1 : 0;
  },

  /** Sorts by x, then by y, then by z, without any tolerance. */
  lexicalXYZLessThan(a: XYAndZ, b: XYAndZ): -1 | 0 | 1 {
    return Geometry.lexicalXYLessThan(a, b) || (a.z < b.z ? -1 : a.z > b.z ? 1 : 0);
  },

  /** A comparison for sorted containers, to which points within the tolerance are the same. */
  compareXY(distanceTol: number = smallMetricDistance): (a: XAndY, b: XAndY) => -1 | 0 | 1 {
    return (a, b) => compareCoordinate(a.x, b.x, distanceTol) || compareCoordinate(a.y, b.y, distanceTol);
  },

  /** A comparison for sorted containers, to which points within the tolerance are the same. */
  compareXYZ(distanceTol: number = smallMetricDistance): (a: XYAndZ, b: XYAndZ) => -1 | 0 | 1 {
    return (a, b) =>
      compareCoordinate(a.x, b.x, distanceTol) ||
      compareCoordinate(a.y, b.y, distanceTol) ||
      compareCoordinate(a.z, b.z, distanceTol);
  },

  isIn01(x: number): boolean {
    return x >= 0 && x <= 1;
  },

  /** 1 for a value, 0 for none: sums up to the number of values present. */
  defined01(value: unknown): 0 | 1 {
    return value === undefined ? 0 : 1;
  },

  isOdd(integer: number): boolean {
    return integer % 2 !== 0;
  },

  // Arithmetic

  correctSmallFraction,

  /** Zero for a negligible distance, every other number unchanged. */
  correctSmallMetricDistance(x: number): number {
    return Math.abs(x) <= smallMetricDistance ? 0 : x;
  },

  /** The quotient, or no value when it is larger than any sensible fraction. */
  conditionalDivideFraction(numerator: number, denominator: number): number | undefined {
    const quotient = numerator / denominator;
    return Math.abs(quotient) <= largeFractionResult ? quotient : undefined;
  },

  /** The quotient, or no value when it is larger than any sensible coordinate. */
  conditionalDivideCoordinate(
    numerator: number,
    denominator: number,
    largestResult: number = largeCoordinateResult,
  ): number | undefined {
    const quotient = numerator / denominator;
    return Math.abs(quotient) <= largestResult ? quotient : undefined;
  },

  safeDivideFraction(numerator: number, denominator: number, defaultResult: number): number {
    const quotient = numerator / denominator;
    return Math.abs(quotient) <= largeFractionResult ? quotient : defaultResult;
  },

  inverseMetricDistanceSquared(distanceSquared: number): number | undefined {
    return Math.abs(distanceSquared) <= smallMetricDistanceSquared ? undefined : 1 / distanceSquared;
  },

  interpolate,

  /** Where the line through (x0, f0) and (x1, f1) reaches the target. */
  inverseInterpolate,

  /** Interpolates the four bytes of a colour, with the fraction limited to 0..1. */
  interpolateColor(color0: number, fraction: number, color1: number): number {
    const f = Geometry.clamp(fraction, 0, 1);
    return (
      interpolateByte(color0, f, color1, 0) |
      interpolateByte(color0, f, color1, 8) |
      interpolateByte(color0, f, color1, 16) |
      interpolateByte(color0, f, color1, 24)
    );
  },

  /** The signed length of u along v, in lengths of v. */
  fractionOfProjectionToVectorXYXY(
    ux: number,
    uy: number,
    vx: number,
    vy: number,
    defaultFraction: number = 0,
  ): number {
    const lengthSquared = vx * vx + vy * vy;
    return lengthSquared < smallMetricDistanceSquared ? defaultFraction : (ux * vx + uy * vy) / lengthSquared;
  },

  clamp(value: number, min: number, max: number): number {
    return Math.max(min, Math.min(value, max));
  },

  clampToStartEnd(x: number, start: number, end: number): number {
    return Geometry.restrictToInterval(x, start, end);
  },

  /** Limits x to the interval between a and b, whichever is larger. */
  restrictToInterval(x: number, a: number, b: number): number {
    return a <= b ? Geometry.clamp(x, a, b) : Geometry.clamp(x, b, a);
  },

  /** Reduces a number into [0, period). A negative period mirrors this, a zero period leaves the number alone. */
  modulo(a: number, period: number): number {
    if (period <= 0) return period === 0 ? a : 0 - Geometry.modulo(-a, -period);
    if (a >= 0) {
      if (a < period) return a;
      if (a < 2 * period) return a - period;
    } else if (a >= -period) {
      // A tiny negative number rounds up to the whole period, which is its start.
      return a + period < period ? a + period : 0;
    }
    const remainder = a % period;
    return remainder < 0 ? Geometry.modulo(remainder, period) : remainder;
  },

  /** How many steps of a size cover a total, between a least and a largest count. */
  stepCount(stepSize: number, total: number, minCount: number = 1, maxCount: number = 101): number {
    const size = Math.abs(total);
    if (stepSize <= 0 || stepSize >= size) return minCount;
    // The part of a step that is missing to a whole one leaves room for rounding.
    const count = Math.floor((size + 0.999999 * stepSize) / stepSize);
    return Math.min(maxCount, Math.max(minCount, count));
  },

  /** No value in place of the target value, every other value unchanged. */
  resolveToUndefined<T>(value: T | undefined, targetValue: T): T | undefined {
    return value === targetValue ? undefined : value;
  },

  split3WaySign<T>(x: number, valueIfNegative: T, valueIfZero: T, valueIfPositive: T): T {
    return x < 0 ? valueIfNegative : x > 0 ? valueIfPositive : valueIfZero;
  },

  maxXY(x: number, y: number): number {
    return Math.max(x, y);
  },

  maxAbsXY(x: number, y: number): number {
    return Math.max(Math.abs(x), Math.abs(y));
  },

  maxAbsXYZ(x: number, y: number, z: number): number {
    return Math.max(Math.abs(x), Math.abs(y), Math.abs(z));
  },

  // Vectors as loose coordinates

  crossProductXYXY(ux: number, uy: number, vx: number, vy: number): number {
    return ux * vy - uy * vx;
  },

  crossProductXYZXYZ(
    ux: number,
    uy: number,
    uz: number,
    vx: number,
    vy: number,
    vz: number,
    result?: Vector3d,
  ): Vector3d {
    return Vector3d.createCrossProduct(ux, uy, uz, vx, vy, vz, result);
  },

  dotProductXYXY(ux: number, uy: number, vx: number, vy: number): number {
    return ux * vx + uy * vy;
  },

  dotProductXYZXYZ(ux: number, uy: number, uz: number, vx: number, vy: number, vz: number): number {
    return ux * vx + uy * vy + uz * vz;
  },

  /** u · (v × w): the determinant of the matrix with these rows. */
  tripleProduct(
    ux: number,
    uy: number,
    uz: number,
    vx: number,
    vy: number,
    vz: number,
    wx: number,
    wy: number,
    wz: number,
  ): number {
    return ux * (vy * wz - vz * wy) + uy * (vz * wx - vx * wz) + uz * (vx * wy - vy * wx);
  },

  /** The determinant of the matrix with these rows. */
  determinant4x4(
    xx: number,
    xy: number,
    xz: number,
    xw: number,
    yx: number,
    yy: number,
    yz: number,
    yw: number,
    zx: number,
    zy: number,
    zz: number,
    zw: number,
    wx: number,
    wy: number,
    wz: number,
    ww: number,
  ): number {
    return (
      xx * Geometry.tripleProduct(yy, yz, yw, zy, zz, zw, wy, wz, ww) -
      yx * Geometry.tripleProduct(xy, xz, xw, zy, zz, zw, wy, wz, ww) +
      zx * Geometry.tripleProduct(xy, xz, xw, yy, yz, yw, wy, wz, ww) -
      wx * Geometry.tripleProduct(xy, xz, xw, yy, yz, yw, zy, zz, zw)
    );
  },

  hypotenuseXY(x: number, y: number): number {
    return Math.sqrt(x * x + y * y);
  },

  hypotenuseXYZ(x: number, y: number, z: number): number {
    return Math.sqrt(x * x + y * y + z * z);
  },

  hypotenuseSquaredXY(x: number, y: number): number {
    return x * x + y * y;
  },

  hypotenuseSquaredXYZ(x: number, y: number, z: number): number {
    return x * x + y * y + z * z;
  },

  distanceXYZXYZ(ax: number, ay: number, az: number, bx: number, by: number, bz: number): number {
    return Geometry.hypotenuseXYZ(bx - ax, by - ay, bz - az);
  },

  /** The curvature of a curve with first derivative u and second derivative v; 0 where the curve stands still. */
  curvatureMagnitude(ux: number, uy: number, uz: number, vx: number, vy: number, vz: number): number {
    const cross = Geometry.hypotenuseXYZ(uy * vz - uz * vy, uz * vx - ux * vz, ux * vy - uy * vx);
    const speedCubed = Geometry.hypotenuseXYZ(ux, uy, uz) ** 3;
    return speedCubed > smallAngleRadians * cross ? cross / speedCubed : 0;
  },

  /**
   * The (cosine, sine) pairs with constCoff + cosCoff·cosine + sinCoff·sine = 0: two, one where they meet, or no value.
   */
  solveTrigForm(constCoff: number, cosCoff: number, sinCoff: number): Vector2d[] | undefined {
    const square = cosCoff * cosCoff + sinCoff * sinCoff;
    if (!(square > 0)) return undefined;
    const criterion = 1 - (constCoff * constCoff) / square;
    if (criterion < -smallMetricDistanceSquared) return undefined;
    // The point of the line that is nearest to the origin, halfway between the two solutions
    const c = (-constCoff * cosCoff) / square;
    const s = (-constCoff * sinCoff) / square;
    if (criterion <= smallMetricDistanceSquared) return [Vector2d.create(c, s)];
    const t = Math.sqrt(criterion / square);
    return [Vector2d.create(c - t * sinCoff, s + t * cosCoff), Vector2d.create(c + t * sinCoff, s - t * cosCoff)];
  },

  // Axes

  /** Any whole number as an axis: 3 is x again, -1 is z. */
  cyclic3dAxis(axis: number): AxisIndex {
    if (axis === 0 || axis === 1 || axis === 2) return axis;
    return (((axis % 3) + 3) % 3) as AxisIndex;
  },

  /** The right-handed order that begins with this axis. */
  axisIndexToRightHandedAxisOrder(axisIndex: number): AxisOrder {
    return Geometry.cyclic3dAxis(axisIndex);
  },

  /** The axis that an order names at a position, which is taken cyclically. */
  axisOrderToAxis(order: AxisOrder, index: number): AxisIndex {
    return axesByOrder[order][Geometry.cyclic3dAxis(index)];
  },

  // Arrays of numbers, as they come from JSON

  /** Whether the value is a list of finite numbers only, and of at least this many. */
  isNumberArray(json: unknown, minEntries: number = 0): json is number[] {
    return Array.isArray(json) && json.length >= minEntries && json.every(Number.isFinite);
  },

  /** Whether the value is a list of number arrays only, and of at least this many. */
  isArrayOfNumberArray(json: unknown, minArrays: number, minEntries: number = 0): json is number[][] {
    return (
      Array.isArray(json) &&
      json.length >= minArrays &&
      json.every((entry) => Geometry.isNumberArray(entry, minEntries))
    );
  },

  /** Whether two lists hold the same numbers. An empty list is the same as none. */
  exactEqualNumberArrays(a: readonly number[] | undefined, b: readonly number[] | undefined): boolean {
    return Geometry.almostEqualArrays(a, b, (x, y) => x === y);
  },

  /** Whether two lists agree pair by pair. An empty list is the same as none. */
  almostEqualArrays<T>(
    a: readonly T[] | undefined,
    b: readonly T[] | undefined,
    testFunction: (a: T, b: T) => boolean,
  ): boolean {
    const isNoneA = !a || a.length === 0;
    const isNoneB = !b || b.length === 0;
    if (isNoneA || isNoneB) return isNoneA && isNoneB;
    if (!Array.isArray(a) || !Array.isArray(b)) return false;
    return a.length === b.length && a.every((value, i) => testFunction(value, b[i]));
  },

  almostEqualNumberArrays(
    a: readonly number[] | undefined,
    b: readonly number[] | undefined,
    testFunction: (a: number, b: number) => boolean,
  ): boolean {
    return Geometry.almostEqualArrays(a, b, testFunction);
  },
};

function inverseInterpolate(
  x0: number,
  f0: number,
  x1: number,
  f1: number,
  fTarget: number,
  defaultResult: number,
): number;
function inverseInterpolate(
  x0: number,
  f0: number,
  x1: number,
  f1: number,
  fTarget?: number,
  defaultResult?: number,
): number | undefined;
function inverseInterpolate(
  x0: number,
  f0: number,
  x1: number,
  f1: number,
  fTarget: number = 0,
  defaultResult?: number,
): number | undefined {
  const fraction = Geometry.conditionalDivideFraction(fTarget - f0, f1 - f0);
  return fraction === undefined ? defaultResult : interpolate(x0, fraction, x1);
}

function compareCoordinate(a: number, b: number, tolerance: number): -1 | 0 | 1 {
  return isSameCoordinate(a, b, tolerance) ? 0 : a < b ? -1 : 1;
}

function interpolateByte(color0: number, fraction: number, color1: number, shift: number): number {
  const byte0 = (color0 >>> shift) & 0xff;
  const byte1 = (color1 >>> shift) & 0xff;
  return Math.round(byte0 + fraction * (byte1 - byte0)) << shift;
}
