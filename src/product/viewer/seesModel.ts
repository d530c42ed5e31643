import { Frustum } from "#common/frustum/Frustum.ts";
import { FrustumContainment, FrustumPlanes } from "#common/frustum/FrustumPlanes.ts";
import type { ViewState } from "#frontend/view/ViewState.ts";

/**
 * Whether a view looks at its model. Views that were damaged don't, nor do those that were saved before the model was moved
 * to its place on the earth.
 */
export function seesModel(view: ViewState): boolean {
  const frustum = view.calculateFrustum();
  if (!frustum) return false;
  // There may be more to see than the model, and drawings have places of their own.
  if (!view.isSpatialView() || view.displayStyle.viewFlags.backgroundMap) return true;
  const model = Frustum.fromRange(view.varnix.projectExtents);
  return FrustumPlanes.fromFrustum(frustum).computeFrustumContainment(model) !== FrustumContainment.Outside;
}
