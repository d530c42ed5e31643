import { isSameCoordinate } from "./tolerances.ts";

/** Anything with x and y: a point, a vector or a plain record. */
export interface XAndY {
  readonly x: number;
  readonly y: number;
}

/** Anything with x, y and z. */
export interface XYAndZ extends XAndY {
  readonly z: number;
}

export interface WritableXAndY {
  x: number;
  y: number;
}

export interface WritableXYAndZ extends WritableXAndY {
  z: number;
}

/** A 2D point or vector in JSON: [x, y] or a record. */
export type XYProps = readonly number[] | { readonly x?: number; readonly y?: number };

/** A 3D point or vector in JSON: [x, y], [x, y, z] or a record. A missing z is 0. */
export type XYZProps = readonly number[] | { readonly x?: number; readonly y?: number; readonly z?: number };

/** An interval in JSON: its ends, or numbers that it contains. */
export type Range1dProps = readonly number[] | { readonly low: number; readonly high: number };

/** A rectangle in JSON: two corners, or points that it contains. */
export type Range2dProps = readonly XYProps[] | { readonly low: XYProps; readonly high: XYProps };

/** A box in JSON: two corners, or points that it contains. */
export type Range3dProps = readonly XYZProps[] | { readonly low: XYZProps; readonly high: XYZProps };

/** Anything that has the two corners of a rectangle. */
export interface LowAndHighXY {
  readonly low: XAndY;
  readonly high: XAndY;
}

/** Anything that has the two corners of a box. */
export interface LowAndHighXYZ {
  readonly low: XYAndZ;
  readonly high: XYAndZ;
}

/** An angle in JSON: a bare number is in degrees. */
export type AngleProps =
  | number
  | { readonly degrees: number }
  | { readonly radians: number }
  | { readonly _degrees: number }
  | { readonly _radians: number };

/** Start and end of an angular interval in JSON: a bare pair is in degrees. */
export type AngleSweepProps =
  readonly number[] | { readonly degrees: readonly number[] } | { readonly radians: readonly number[] };

/** How far `isParallelTo` and `isPerpendicularTo` may be off. Both are squares of the tolerance meant. */
export interface PerpParallelOptions {
  readonly radianSquaredTol?: number;
  /** Vectors whose squared length is below this have no direction. */
  readonly distanceSquaredTol?: number;
}

export const XAndY = {
  almostEqual(a: XAndY, b: XAndY, tolerance?: number): boolean {
    return isSameCoordinate(a.x, b.x, tolerance) && isSameCoordinate(a.y, b.y, tolerance);
  },
};

export const XYAndZ = {
  almostEqual(a: XYAndZ, b: XYAndZ, tolerance?: number): boolean {
    return (
      isSameCoordinate(a.x, b.x, tolerance) &&
      isSameCoordinate(a.y, b.y, tolerance) &&
      isSameCoordinate(a.z, b.z, tolerance)
    );
  },
};

/** A coordinate read from JSON: anything that isn't a number counts as 0. */
export function coordinateFromJSON(value: unknown): number {
  return typeof value === "number" ? value : 0;
}
