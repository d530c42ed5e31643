import { HitGeomType, SnapHeat } from "#common/rpc/model/SnapRequestProps.ts";
import { IntersectDetail, type SnapDetail } from "#frontend/tools/input/SnapDetail.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import { CurveCurve } from "#geometry/intersections/CurveCurve.ts";

/**
 * Finds where the curves of two snaps cross, or would cross if they were longer, as seen in the view of the second one.
 * `undefined` when they don't. Of several places it is the one nearest to the tentative snap, or to the second one if
 * the tentative snap has a point in place of a curve.
 */
export function intersectXY(tentative: SnapDetail, second: SnapDetail): IntersectDetail | undefined {
  const [curve, other] = [tentative.getCurvePrimitive(), second.getCurvePrimitive()];
  if (!curve || !other) return undefined;
  const { viewport } = second;
  const toView = viewport.worldToViewMap.transform0;
  const isPoint = tentative.geomType === HitGeomType.Point && second.geomType !== HitGeomType.Point;
  const reference = viewport.worldToView((isPoint ? second : tentative).snapPoint);
  let [nearest, found] = [Infinity, undefined as Point3d | undefined];
  for (const { detailA } of CurveCurve.intersectionProjectedXYPairs(toView, curve, true, other, true)) {
    const distance = viewport.worldToView(detailA.point).distanceSquaredXY(reference);
    if (distance < nearest) [nearest, found] = [distance, detailA.point];
  }
  return found && new IntersectDetail(tentative, SnapHeat.InRange, found, other, second.sourceId);
}
