import { useEffect, useState } from "react";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { SpatialViewState } from "#frontend/view/SpatialViewState.ts";
import type { ViewState } from "#frontend/view/ViewState.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";
import { UiFramework } from "#ui/framework/UiFramework.ts";
import { loadLastView, returnToLastPlace } from "./lastView.ts";
import { createFirstView } from "./loadSpace.ts";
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
  // Where nobody has chosen a drawing to begin with, the first one would keep people from what is in space.
  const isFallback = saved?.is2d() && saved.id !== (await varnix.views.queryDefaultViewId().catch(skip));
  if (saved && seesModel(saved) && !isFallback) return saved;
  const drawing = isFallback ? saved : undefined;
  const view = await createFirstView(varnix, { vpAspect: clientHeight ? clientWidth / clientHeight : undefined });
  return view instanceof SpatialViewState ? returnToLastPlace(view) : (drawing ?? view);
}
