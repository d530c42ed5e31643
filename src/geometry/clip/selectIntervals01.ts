import type { AnnounceCurveInterval, Clipper } from "#geometry/curves/Clipper.ts";
import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { GrowableFloat64Array } from "#geometry/numerics/GrowableFloat64Array.ts";

/**
 * Announces the stretches of a curve whose middle is inside a clipper.
 * @param unsortedFractions where the curve may enter or leave the clipper; gets sorted, with 0 and 1 added
 * @returns whether any stretch is inside; without `announce`, the search ends at the first one
 */
export function selectIntervals01(
  curve: CurvePrimitive,
  unsortedFractions: GrowableFloat64Array,
  clipper: Pick<Clipper, "isPointOnOrInside">,
  announce?: AnnounceCurveInterval,
): boolean {
  unsortedFractions.push(0);
  unsortedFractions.push(1);
  unsortedFractions.sort();
  const middlePoint = Point3d.createZero();
  let isAnyInside = false;
  let fraction0 = unsortedFractions.atUncheckedIndex(0);
  for (let i = 1; i < unsortedFractions.length; i++) {
    const fraction1 = unsortedFractions.atUncheckedIndex(i);
    if (!(fraction1 > fraction0 + Geometry.smallFraction)) continue;
    const middle = 0.5 * (fraction0 + fraction1);
    if (Geometry.isIn01(middle) && clipper.isPointOnOrInside(curve.fractionToPoint(middle, middlePoint))) {
      if (!announce) return true;
      isAnyInside = true;
      announce(fraction0, fraction1, curve);
    }
    fraction0 = fraction1;
  }
  return isAnyInside;
}
