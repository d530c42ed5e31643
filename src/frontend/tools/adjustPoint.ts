import type { CameraViewState } from "#frontend/view/CameraViewState.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import type { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { ToolServices } from "./input/ToolServices.ts";
import { linePlaneIntersect } from "./linePlaneIntersect.ts";
import { TentativeOrFerrix } from "./locate/TentativeOrFerrix.ts";
import type { ToolAdmin } from "./ToolAdmin.ts";

/** Moves a point of the cursor in place to where people want it: by locks, the grid and the coordinate system. */
export function adjustPoint(
  toolAdmin: ToolAdmin,
  point: Point3d,
  viewport: ScreenViewport,
  projectToACS: boolean,
  applyLocks: boolean,
): void {
  clearTinyZ(point);
  const { trivec, tentativePoint, ferrix } = ToolServices;
  let isHandled = false;
  if (applyLocks && !tentativePoint.isActive && !ferrix.isHot) isHandled = trivec.adjustPoint(point, viewport, false);
  if (!isHandled && isPointAdjustmentRequired(viewport)) {
    if (applyLocks) toolAdmin.adjustPointToGrid(point, viewport);
    if (projectToACS) toolAdmin.adjustPointToACS(point, viewport, false);
  } else if (applyLocks) {
    const before = point.clone();
    toolAdmin.adjustPointToGrid(point, viewport);
    if (isHandled && !point.isExactEqual(before)) trivec.adjustPoint(point, viewport, false);
  }
  clearTinyZ(point);
}

/** Moves a point along the line of sight to the plane in which people draw. */
export function adjustPointToACS(point: Point3d, viewport: ScreenViewport, perpendicular: boolean): void {
  const { view } = viewport;
  const sight: Vector3d = view.isCameraOn
    ? (view as CameraViewState).getEyePoint().vectorTo(point)
    : viewport.rotation.rowZ();
  if (!sight.normalizeInPlace()) return;
  const [origin, rotation] = [viewport.getAuxCoordOrigin(), viewport.getAuxCoordRotation()];
  let normal = rotation.rowZ();
  const isEdgeOn = Math.abs(normal.dotProduct(sight)) < 1e-3;
  if (isEdgeOn && !TentativeOrFerrix.isHot) {
    const [x, y] = [rotation.rowX(), rotation.rowY()];
    normal = Math.abs(x.dotProduct(sight)) > Math.abs(y.dotProduct(sight)) ? x : y;
  }
  linePlaneIntersect(point, point.clone(), sight, origin, normal, perpendicular);
}

/** Adjusts the point of the current snap. */
export function adjustSnapPoint(toolAdmin: ToolAdmin, perpendicular: boolean): void {
  const snap = TentativeOrFerrix.getCurrentSnap();
  if (!snap) return;
  const { viewport, isHot } = snap;
  // A point that isn't near enough to snap stays under the cursor.
  const before = snap.getPoint();
  const point = before.clone();
  if (!isHot) toolAdmin.adjustPointToGrid(point, viewport);
  const { trivec } = ToolServices;
  const isForPlane = toolAdmin.acsPlaneSnapLock && isPointAdjustmentRequired(viewport);
  if (!trivec.adjustPoint(point, viewport, isHot) && isForPlane)
    toolAdmin.adjustPointToACS(point, viewport, perpendicular || trivec.isActive);
  if (!point.isExactEqual(before)) snap.adjustedPoint.setFromPoint3d(point);
}

function clearTinyZ(point: Point3d): void {
  if (Math.abs(point.z) < 1e-7) point.z = 0;
}

/** Whether points belong on the plane of the auxiliary coordinate system: in flat views always, else when it is locked. */
function isPointAdjustmentRequired(viewport: ScreenViewport): boolean {
  return viewport.view.is3d() && viewport.isContextRotationRequired;
}
