import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { ViewState } from "#frontend/view/ViewState.ts";
import { ViewCreator2d } from "./ViewCreator2d.ts";
import { ViewCreator3d, type ViewCreator3dOptions } from "./ViewCreator3d.ts";

/**
 * Returns a loaded view of what a model holds, for when there is no saved one to open: of all in space or, if there is
 * nothing, of the first drawing or sheet.
 */
export async function createDefaultView(
  varnix: VarnixConnection,
  options: ViewCreator3dOptions = {},
): Promise<ViewState> {
  const spatialView = await new ViewCreator3d(varnix).createDefaultView(options);
  if (spatialView.modelSelector.models.size > 0 || varnix.isBlank) return spatialView;
  const [drawing] = await varnix.models.queryProps({ from: "FundoCore:GeometricModel2d", limit: 1 });
  return drawing?.id === undefined ? spatialView : new ViewCreator2d(varnix).getViewForModel(drawing.id, options);
}
