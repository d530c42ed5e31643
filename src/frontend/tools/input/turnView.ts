import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import type { ViewChangeOptions } from "#frontend/viewport/ViewChangeOptions.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { getDefaultTargetPointWorld } from "./targetPoints.ts";

/** Turns a view about a point, its target unless given, until its axes are the rows of a rotation. */
export function turnView(
  viewport: ScreenViewport,
  rotation: Matrix3d,
  point: XYAndZ = getDefaultTargetPointWorld(viewport),
  options: ViewChangeOptions = { animateFrustumChange: true },
): void {
  const change = rotation.multiplyMatrixTransposeMatrix(viewport.rotation);
  const frustum = viewport.getWorldFrustum();
  frustum.multiply(Transform.createFixedPointAndMatrix(point, change));
  viewport.view.setupFromFrustum(frustum);
  viewport.synchWithView(options);
}
