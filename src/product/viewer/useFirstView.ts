import { useEffect, useState } from "react";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { createDefaultView } from "#frontend/sheets/createDefaultView.ts";
import { SpatialViewState } from "#frontend/view/SpatialViewState.ts";
import type { ViewState } from "#frontend/view/ViewState.ts";
import { ViewState3d } from "#frontend/view/ViewState3d.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";
import { UiFramework } from "#ui/framework/UiFramework.ts";
import { getPaperSurroundings } from "#ui/view/getThemedSurroundings.ts";
import { loadLastView, returnToLastPlace } from "./lastView.ts";
import { loadSavedView } from "./savedViews.ts";
import { seesModel } from "./seesModel.ts";

export interface FirstView {
  /** Absent until the view is loaded. */
  readonly viewState?: ViewState;
  /** Why the model can't be shown. */
  readonly failure?: string;
}

/**
 * Loads the view that a model opens with: the one that people have left it with, or else its default one, the first, or a
 * new one of everything. Views that apps add begin with it, too.
 */
export function useFirstView(varnix: VarnixConnection | undefined, element: HTMLElement): FirstView {
  const [view, setView] = useState<FirstView>({});
  useEffect(() => {
    setView({});
    if (!varnix) return;
    let isWanted = true;
    loadFirstView(varnix, element).then(
      (viewState) => {
        if (!isWanted) return;
        UiFramework.setDefaultViewState(viewState.clone());
        setView({ viewState });
      },
      (error: unknown) => isWanted && setView({ failure: reportFailure(error) }),
    );
    return () => {
      isWanted = false;
      UiFramework.setDefaultViewState(undefined);
    };
  }, [varnix, element]);
  return view;
}

async function loadFirstView(varnix: VarnixConnection, { clientWidth, clientHeight }: HTMLElement): Promise<ViewState> {
  // A view that can't be loaded mustn't keep people from the model, nor from its other views.
  const skip = (error: unknown) => {
    if (varnix.isOpen) UnexpectedErrors.handle(error);
  };
  const last = await loadLastView(varnix).catch(skip);
  if (last && seesModel(last)) return last;
  const saved = await loadSavedView(varnix).catch(skip);
  if (saved && seesModel(saved)) return saved;
  const view = await createDefaultView(varnix, { vpAspect: clientHeight ? clientWidth / clientHeight : undefined });
  if (view instanceof ViewState3d) {
    const style = view.getDisplayStyle3d();
    // White walls are lost on a pale sky without their edges.
    style.viewFlags = style.viewFlags.with("visibleEdges", true);
    Object.assign(style, getPaperSurroundings(style.environment));
  }
  return view instanceof SpatialViewState ? returnToLastPlace(view) : view;
}
