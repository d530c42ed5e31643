import { AppServices } from "#frontend/AppServices.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { TileTreeReference } from "#frontend/tiles/TileTreeReference.ts";
import type { ModelTreeView, TreeModel } from "./ModelTreeView.ts";
import { PlanProjectionTreeReference } from "./PlanProjectionTreeReference.ts";
import { PrimaryTreeReference } from "./PrimaryTreeReference.ts";

/**
 * Returns what draws a model in a view. The view keeps it as long as it shows the model.
 * @param sectionCut The JSON text of a clip that cuts the model open.
 */
export function createTreeRef(
  view: ModelTreeView,
  model: TreeModel & { readonly varnix: VarnixConnection },
  sectionCut?: string,
): TileTreeReference {
  const drawsPlans = AppServices.renderSystem.options.planProjections !== false;
  if (drawsPlans && isPlanProjection(view, model)) return new PlanProjectionTreeReference(view, model, { sectionCut });
  return new PrimaryTreeReference(view, model, { sectionCut });
}

/** Whether the view draws the model as a plan. */
export function isPlanProjection(view: ModelTreeView, model: TreeModel): boolean {
  if (!view.is3d() || !model.is3d) return false;
  return model.isPlanProjection === true || view.displayStyle.settings.planProjectionSettings?.has(model.id) === true;
}
