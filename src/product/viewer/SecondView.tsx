/*
 * Loads a view of its own for the active model and shows it in a viewport apart from the main one.
 * A saved drawing is preferred; without one, the space view of the model is turned to look from
 * above. The viewport is handed both to `prepare`, which fits the view, and to `mainView.select`,
 * which makes the main viewport the selected one.
 */
import { useEffect, useState } from "react";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { fitViewWithGlobeAnimation } from "#frontend/tools/navigate/fitView.ts";
import { StandardView, StandardViewId } from "#frontend/view/StandardView.ts";
import type { ViewState } from "#frontend/view/ViewState.ts";
import { ViewState3d } from "#frontend/view/ViewState3d.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";
import { text } from "#product/texts.ts";
import { useRefs } from "#ui/kit/foundation/useRefs.ts";
import { useActiveVarnixConnection } from "#ui/stage/state/activeModel.ts";
import { ViewportComponent } from "#ui/view/ViewportComponent.tsx";
import { copyMap } from "./lastView.ts";
import { leaveDeletedDrawings } from "./leaveDeletedDrawings.ts";
import { loadSpace } from "./loadSpace.ts";
import { useMainView } from "./MainViewContext.tsx";
import { isDrawing, loadSavedView } from "./savedViews.ts";

/** A second look at the model, beside the first one: a drawing, or the model from above. */
export function SecondView() {
  const varnix = useActiveVarnixConnection();
  const mainView = useMainView();
  const [viewState, setViewState] = useState<ViewState>();
  // People go on in the view that they come from.
  const viewportRef = useRefs(prepare, mainView.select);
  useEffect(() => {
    // Drops a view that comes after the model has changed or the component has gone; a slow load
    // could otherwise replace the view of the newer model. Failures are reported even then.
    let isWanted = true;
    // The main view is read once, when loading starts; a later change of it doesn't load the
    // second view again.
    if (varnix) loadSecondView(varnix, mainView.view).then((view) => isWanted && setViewState(view), reportFailure);
    return () => {
      isWanted = false;
    };
  }, [varnix, mainView]);
  return (
    <section className="view" aria-label={text("view.second")}>
      <ViewportComponent varnix={varnix} viewState={viewState} viewportRef={viewportRef} className="viewport" />
    </section>
  );
}

function prepare(viewport: ScreenViewport | null): void {
  if (!viewport) return;
  // Shows all of it beside the toolbars: it has less room than where it was saved.
  fitViewWithGlobeAnimation(viewport, false);
  leaveDeletedDrawings(viewport);
}

async function loadSecondView(varnix: VarnixConnection, first?: ViewState): Promise<ViewState | undefined> {
  const drawing = await loadSavedView(varnix, isDrawing);
  if (drawing) return drawing;
  const view = await loadSpace(varnix);
  if (view instanceof ViewState3d) {
    // Turned before it is fitted: how much room the model takes depends on the direction that it
    // is seen from.
    view.setRotationAboutPoint(StandardView.getStandardRotation(StandardViewId.Top));
    view.lookAtVolume(view.computeFitRange());
    // Without a view in the main viewport, or with one that isn't 3d, no map is copied and the
    // view keeps its own.
    if (first?.is3d()) copyMap(first, view);
  }
  return view;
}
