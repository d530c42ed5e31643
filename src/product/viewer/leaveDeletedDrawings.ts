import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { ViewState2d } from "#frontend/view/ViewState2d.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { loadSpace } from "./loadSpace.ts";
import { isDrawing, loadSavedView } from "./savedViews.ts";

/**
 * Shows another drawing, or else the model in space, where a viewport has one that somebody deletes: it would be blank.
 */
export function leaveDeletedDrawings(viewport: ScreenViewport): void {
  const { varnix } = viewport;
  if (!varnix.isBriefcaseConnection()) return;
  const deleted = new Set<Id64String>();
  const check = async () => {
    const { view } = viewport;
    if (!(view instanceof ViewState2d) || !deleted.has(view.baseModelId)) return;
    const next = (await loadSavedView(varnix, isDrawing)) ?? (await loadSpace(varnix));
    // People may have chosen another one meanwhile.
    if (!viewport.isDisposed && viewport.view === view) viewport.changeView(next);
  };
  const checkView = () => void check().catch(UnexpectedErrors.handle);
  const stopListening = varnix.txns.onModelsChanged.addListener((changes) => {
    if (viewport.isDisposed) return stopListening();
    for (const { type, id } of changes) {
      if (type === "deleted") deleted.add(id);
      // Undo brings it back.
      else deleted.delete(id);
    }
    checkView();
  });
  // Screens, and the way back to earlier views, keep it.
  viewport.onChangeView.addListener(checkView);
}
