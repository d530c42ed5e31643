import type { CameraViewState } from "#frontend/view/CameraViewState.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import type { Vector3d } from "#geometry/foundation/Point3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";

/** Returns the direction of sight at a point of the world, away from the eye. */
export function getBoresiteDirection(point: XYAndZ, viewport: ScreenViewport): Vector3d {
  const away = viewport.view.getZVector().negate();
  if (!viewport.isCameraOn) return away;
  return (viewport.view as CameraViewState).getEyePoint().unitVectorTo(point) ?? away;
}
