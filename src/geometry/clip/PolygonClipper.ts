import type { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import type { GrowableXYZArrayCache } from "#geometry/arrays/GrowableXYZArrayCache.ts";

/** How points lie relative to a clipper. */
export const ClipPlaneContainment = {
  /** All are inside. */
  StronglyInside: 1,
  /** The points lie on both sides, or a quick test can't tell. */
  Ambiguous: 2,
  /** All are outside, and so is all between them. */
  StronglyOutside: 3,
} as const;
export type ClipPlaneContainment = (typeof ClipPlaneContainment)[keyof typeof ClipPlaneContainment];

/** Splits convex polygons. */
export interface PolygonClipper {
  /**
   * Appends the parts of a convex polygon inside and outside the clipper to two lists. Together they make up the polygon.
   * @param arrayCache lends the arrays of the parts
   */
  appendPolygonClip(
    xyz: GrowableXYZArray,
    insideFragments: GrowableXYZArray[],
    outsideFragments: GrowableXYZArray[],
    arrayCache: GrowableXYZArrayCache,
  ): void;
}
