import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import type { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { getDefaultTargetPointWorld } from "./targetPoints.ts";

/** Turns a view about its target until its axes are the rows of a rotation. */
export function turnView(viewport: ScreenViewport, rotation: Matrix3d): void {
  const change = rotation.multiplyMatrixTransposeMatrix(viewport.rotation);
  const frustum = viewport.getWorldFrustum();
  frustum.multiply(Transform.createFixedPointAndMatrix(getDefaultTargetPointWorld(viewport), change));
  viewport.view.setupFromFrustum(frustum);
  viewport.synchWithView({ animateFrustumChange: true });
}
