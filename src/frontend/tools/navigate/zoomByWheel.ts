import { CoordSource, type QoWheelEvent } from "#frontend/tools/input/QoButtonEvent.ts";
import { ToolSettings } from "#frontend/tools/input/ToolSettings.ts";
import { getFocusPlaneNpc } from "#frontend/tools/input/targetPoints.ts";
import type { CameraViewState } from "#frontend/view/CameraViewState.ts";
import { ViewStatus } from "#frontend/view/ViewStatus.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { ViewHistory } from "#frontend/viewport/ViewHistory.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";

/** What the wheel zooms to, as long as the cursor rests. */
const last = { viewport: undefined as WeakRef<ScreenViewport> | undefined, target: Point3d.createZero(), time: 0 };
/** After this many milliseconds without the wheel, something else may lie under the cursor. */
const maxRest = 1000;
/** How far a camera goes on a notch of the wheel at least, in metres. */
const smallestStep = 0.25;

/** Zooms to what lies under the cursor, which stays there. `target` is that, if it is known. */
export function zoomByWheel(event: QoWheelEvent, target?: Point3d): void {
  const { viewport, wheelDelta } = event;
  if (!viewport) return;
  // Trackpads tell of two fingers that part as of Ctrl and small steps of the wheel.
  const isPinch = event.isControlKey && Math.abs(wheelDelta) < 50;
  const ratio = isPinch ? Math.E : ToolSettings.wheelZoomRatio;
  const point = target ?? findTarget(event, viewport);
  const factor = ratio ** (-wheelDelta / 100);
  if (!goThrough(viewport, point, factor, (smallestStep * wheelDelta) / 100))
    viewport.zoomAbout(factor, point, { noSaveInUndo: true });
  // However long people go on, one step leads back.
  clearTimeout(endOfZoom);
  endOfZoom = setTimeout(() => {
    if (!viewport.isDisposed) viewport.saveViewUndo();
  }, ViewHistory.undoDelay.milliseconds);
}

let endOfZoom: ReturnType<typeof setTimeout> | undefined;

/** A camera that is close to something goes on through it, rather than come nearer for ever. Returns whether it did. */
function goThrough(viewport: ScreenViewport, point: Point3d, factor: number, step: number): boolean {
  if (!viewport.isCameraOn || factor >= 1) return false;
  const view = viewport.view as CameraViewState;
  const toPoint = view.getEyePoint().vectorTo(point);
  if (toPoint.magnitude() * (1 - factor) >= step) return false;
  const move = toPoint.scaleToLength(step);
  if (!move || view.moveCameraWorld(move) !== ViewStatus.Success) return false;
  viewport.synchWithView({ noSaveInUndo: true });
  // Soon there will be something else to come near to.
  last.viewport = undefined;
  return true;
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
