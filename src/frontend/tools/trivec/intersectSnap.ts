/*
 * Moves a snap to where its curve crosses a line or circle, judged by how they look in the view.
 * The crossing nearest to the snap point on the screen wins and is written into the `SnapDetail`
 * that was passed in. A snap without a curve, a snap to a point, or one without a crossing stays
 * unchanged.
 */
import { HitGeomType, SnapHeat } from "#common/rpc/model/SnapRequestProps.ts";
import type { SnapDetail } from "#frontend/tools/input/SnapDetail.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { Arc3d } from "#geometry/curves/Arc3d.ts";
import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import { AngleSweep } from "#geometry/foundation/AngleSweep.ts";
import type { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { CurveCurve } from "#geometry/intersections/CurveCurve.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";

/**
 * The segment only sets the direction, as the search extends it at both ends. The result lies on
 * the snapped curve.
 */
export function intersectLine(viewport: ScreenViewport, snap: SnapDetail, origin: Point3d, direction: Vector3d): void {
  intersectXYCurve(viewport, snap, LineSegment3d.create(origin, origin.plus(direction)), true);
}

export function intersectCircle(
  viewport: ScreenViewport,
  snap: SnapDetail,
  center: Point3d,
  normal: Vector3d,
  radius: number,
): void {
  const frame = Matrix3d.createRigidHeadsUp(normal);
  // Two perpendicular axes of length `radius` make the ellipse a circle.
  const [x, y] = [frame.columnX().scale(radius), frame.columnY().scale(radius)];
  intersectXYCurve(viewport, snap, Arc3d.create(center, x, y, AngleSweep.create360()), false);
}

/**
 * Moves a snap to where its curve crosses another one, as seen in the view: with `usePointOnSnap` to the point on its
 * own curve, else to that on the other one.
 */
export function intersectXYCurve(
  viewport: ScreenViewport,
  snap: SnapDetail,
  other: CurvePrimitive,
  usePointOnSnap: boolean,
): void {
  const curve = snap.getCurvePrimitive();
  if (!curve || snap.geomType === HitGeomType.Point) return;
  // The result is read from `detailA`, which lies on the first curve, so the order decides which
  // curve keeps the point.
  const [first, second] = usePointOnSnap ? [curve, other] : [other, curve];
  const toView = viewport.worldToViewMap.transform0;
  const reference = viewport.worldToView(snap.snapPoint);
  let [nearest, found] = [Infinity, undefined as Point3d | undefined];
  for (const { detailA } of CurveCurve.intersectionProjectedXYPairs(toView, first, true, second, true)) {
    const distance = viewport.worldToView(detailA.point).distanceSquaredXY(reference);
    if (distance < nearest) [nearest, found] = [distance, detailA.point];
  }
  if (!found) return;
  for (const point of [snap.snapPoint, snap.adjustedPoint, snap.hitPoint]) point.setFromPoint3d(found);
  snap.heat = SnapHeat.NotInRange;
}
