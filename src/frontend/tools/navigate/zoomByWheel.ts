import { CoordSource, type QoWheelEvent } from "#frontend/tools/input/QoButtonEvent.ts";
import { ToolSettings } from "#frontend/tools/input/ToolSettings.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { getFocusPlaneNpc } from "./targetPoints.ts";

/** What the wheel zooms to, as long as the cursor rests. */
const last = { viewport: undefined as WeakRef<ScreenViewport> | undefined, target: Point3d.createZero(), time: 0 };
/** After so many milliseconds without the wheel, something else may lie under the cursor. */
const maxRest = 1000;

/** Zooms to what lies under the cursor, which stays there. `target` is that, if it is known. */
export function zoomByWheel(event: QoWheelEvent, target?: Point3d): void {
  const { viewport, wheelDelta } = event;
  if (!viewport) return;
  // Trackpads tell of two fingers that part as of Ctrl and small steps of the wheel.
  const isPinch = event.isControlKey && Math.abs(wheelDelta) < 50;
  const ratio = isPinch ? Math.E : ToolSettings.wheelZoomRatio;
  const point = target ?? findTarget(event, viewport);
  viewport.zoomAbout(ratio ** (-wheelDelta / 100), point);
}

function findTarget(event: QoWheelEvent, viewport: ScreenViewport): Point3d {
  if (event.coordsFrom === CoordSource.ElemSnap) return event.point;
  const { target, time } = last;
  const now = performance.now();
  const isAtRest =
    last.viewport?.deref() === viewport &&
    now - time < maxRest &&
    viewport.worldToView(target).distanceXY(event.viewPoint) < 2;
  last.time = now;
  if (isAtRest) return target;
  const radius = viewport.pixelsFromInches(ToolSettings.viewToolPickRadiusInches);
  const depth = viewport.pickNearestVisibleGeometry(event.rawPoint, radius);
  // Exactly under the cursor, at the depth of what is near it.
  const z = depth
    ? viewport.worldToView(depth).z
    : viewport.npcToView({ x: 0.5, y: 0.5, z: getFocusPlaneNpc(viewport) }).z;
  viewport.viewToWorld({ x: event.viewPoint.x, y: event.viewPoint.y, z }, target);
  last.viewport = new WeakRef(viewport);
  return target;
}
