import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { createDefaultView } from "#frontend/sheets/createDefaultView.ts";
import type { ViewCreator3dOptions } from "#frontend/sheets/ViewCreator3d.ts";
import type { ViewState } from "#frontend/view/ViewState.ts";
import { showOnPaper } from "#ui/view/showOnPaper.ts";
import { isDrawing, loadSavedView } from "./savedViews.ts";

/** Returns a new view of everything in space or, if there is nothing, of the first drawing or sheet. */
export async function createFirstView(varnix: VarnixConnection, options?: ViewCreator3dOptions): Promise<ViewState> {
  const view = await createDefaultView(varnix, options);
  showOnPaper(view);
  return view;
}

/** Loads a saved view into space, or makes one. It is flat only for models that have nothing in space. */
export async function loadSpace(varnix: VarnixConnection, options?: ViewCreator3dOptions): Promise<ViewState> {
  return (await loadSavedView(varnix, (spec) => !isDrawing(spec))) ?? createFirstView(varnix, options);
}
