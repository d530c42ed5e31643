import type { ViewSpec } from "#frontend/connection/ConnectionViews.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { ViewState } from "#frontend/view/ViewState.ts";

/** Whether a saved view is that of a drawing or a sheet. */
export function isDrawing({ className }: ViewSpec): boolean {
  return /(?:Drawing|Sheet)ViewDefinition/.test(className);
}

/** Loads the model's default view if it is wanted, or else the first one that is. `undefined` if there is none. */
export async function loadSavedView(
  varnix: VarnixConnection,
  isWanted: (view: ViewSpec) => boolean = () => true,
): Promise<ViewState | undefined> {
  const [views, defaultId] = await Promise.all([varnix.views.getViewList(), varnix.views.queryDefaultViewId()]);
  const wanted = views.filter(isWanted);
  const view = wanted.find(({ id }) => id === defaultId) ?? wanted[0];
  return view && varnix.views.load(view.id);
}
