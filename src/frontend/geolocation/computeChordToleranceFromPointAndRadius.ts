import type { CameraViewState } from "#frontend/view/CameraViewState.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";

/** Returns how far the segments of a circle may be from it to look smooth, in metres: a pixel at its nearest point. */
export function computeChordToleranceFromPointAndRadius(
  viewport: ScreenViewport,
  center: Point3d,
  radius: number,
): number {
  const { transform0: worldToView, transform1: viewToWorld } = viewport.worldToViewMap;
  const seen = worldToView.multiplyPoint3dQuietNormalize(findNearestPoint(viewport, center, radius));
  const start = viewToWorld.multiplyPoint3dQuietNormalize(seen);
  seen.x++;
  const pixelSize = start.distance(viewToWorld.multiplyPoint3dQuietNormalize(seen));
  return pixelSize === 0 ? 0.001 : viewport.target.adjustPixelSizeForLOD(pixelSize);
}

/** Returns the point of a sphere that a camera sees largest. */
function findNearestPoint(viewport: ScreenViewport, center: Point3d, radius: number): Point3d {
  const { view } = viewport;
  if (!view.is3d() || !viewport.isCameraOn) return center;
  const front = viewport.getFrustum().frontCenter;
  if (viewport.rotation.rowZ().dotProduct(center.vectorTo(front)) < radius) return front;
  const toEye = center.vectorTo((view as CameraViewState).getEyePoint()).normalize();
  return toEye ? center.plusScaled(toEye, radius) : center;
}
