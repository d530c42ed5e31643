import { isAnyRegion } from "#geometry/clip/clipRegion.ts";
import type { CurveCollection } from "#geometry/curves/chains/CurveCollection.ts";
import { RegionOps } from "#geometry/regions/RegionOps.ts";
import { findAreaPlane } from "./findAreaPlane.ts";
import type { Mass } from "./sumFacets.ts";

/**
 * Returns the area and the centroid of a flat region as its curves give them, without facets; `undefined` for what has none.
 * An outline that crosses itself counts less than what it fills.
 */
export function measureRegion(region: CurveCollection): Mass | undefined {
  const plane = findAreaPlane(region);
  const toPlane = plane?.inverse();
  if (!plane || !toPlane) return undefined;
  const flat = region.cloneTransformed(toPlane);
  if (!isAnyRegion(flat)) return undefined;
  const moments = RegionOps.computeXYAreaMoments(flat);
  const amount = Math.abs(moments?.sums.weight() ?? 0);
  return moments && amount > 0 ? { amount, centroid: plane.multiplyPoint3d(moments.origin) } : undefined;
}
