import type { CameraViewState } from "#frontend/view/CameraViewState.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import type { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";

/** Returns the direction of sight at a point of the world, away from the eye. */
export function getBoresiteDirection(point: Point3d, viewport: ScreenViewport): Vector3d {
  const away = viewport.view.getZVector().negate();
  if (!viewport.isCameraOn) return away;
  return (viewport.view as CameraViewState).getEyePoint().unitVectorTo(point) ?? away;
}
