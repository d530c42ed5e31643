import { type RefCallback, useCallback, useEffect, useState, useSyncExternalStore } from "react";
import { Id64, type Id64String } from "#core/ids/Id64.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { createDefaultView } from "#frontend/sheets/createDefaultView.ts";
import type { ViewState } from "#frontend/view/ViewState.ts";
import { ViewState3d } from "#frontend/view/ViewState3d.ts";
import { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";
import { ThemeService } from "#product/theme/ThemeService.ts";
import { getPaperSurroundings, getThemedSurroundings } from "./getThemedSurroundings.ts";

export interface ViewportState {
  /** Absent until the first view is loaded. */
  readonly viewport?: ScreenViewport;
  /** Why the view can't be shown. */
  readonly failure?: string;
  /** Whether people have gone back to where an earlier view was seen from. */
  readonly isAtEarlierView: boolean;
  /** Takes the element of the page that the viewport fills. */
  readonly ref: RefCallback<HTMLDivElement>;
  /** Goes back to the saved view, from wherever people have moved to. */
  readonly showAgain: () => void;
}

/**
 * Shows a saved view of a model in an element of the page, and flies on to another one when `viewId` changes. The invalid
 * id stands for a new view of the whole model.
 */
export function useViewport(connection: VarnixConnection | undefined, viewId: Id64String | undefined): ViewportState {
  const [element, setElement] = useState<HTMLDivElement | null>(null);
  const [view, setView] = useState<ViewState>();
  const [viewport, setViewport] = useState<ScreenViewport>();
  const [failure, setFailure] = useState<string>();
  const [numReturns, setNumReturns] = useState(0);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each return reads the saved view again
  useEffect(() => {
    setFailure(undefined);
    if (!connection || viewId === undefined) return setView(undefined);
    let isWanted = true;
    const loading = Id64.isValid(viewId) ? connection.views.load(viewId) : createView(connection, element);
    loading.then(
      (loaded) => isWanted && setView(loaded),
      (error: unknown) => isWanted && setFailure(reportFailure(error)),
    );
    return () => {
      isWanted = false;
    };
  }, [connection, viewId, numReturns]);

  useEffect(() => {
    if (!(view instanceof ViewState3d)) return;
    const style = view.getDisplayStyle3d();
    const { environment, backgroundColor } = style;
    const followTheme = () => {
      Object.assign(style, getThemedSurroundings({ environment, backgroundColor }, ThemeService.theme));
    };
    followTheme();
    return ThemeService.onThemeChanged.addListener(followTheme);
  }, [view]);

  const model = view?.varnix;
  // One viewport for each model: it keeps its history of views while these change.
  // biome-ignore lint/correctness/useExhaustiveDependencies: the next effect shows other views of the same model
  useEffect(() => {
    if (!element || !view || !model) return;
    const created = ScreenViewport.create(element, view);
    VarnixApp.viewManager.addViewport(created);
    setViewport(created);
    const close = () => {
      VarnixApp.viewManager.dropViewport(created);
      setViewport(undefined);
    };
    // A closed model leaves no dead picture.
    const stopListening = model.onClose.addOnce(close);
    return () => {
      stopListening();
      close();
    };
  }, [element, model]);

  useEffect(() => {
    if (view && viewport && !viewport.isDisposed && viewport.varnix === view.varnix) viewport.changeView(view);
  }, [view, viewport]);

  const subscribe = useCallback(
    (onChange: () => void) => viewport?.onRender.addListener(onChange) ?? (() => {}),
    [viewport],
  );
  const isAtEarlierView = useSyncExternalStore(subscribe, () => viewport?.isAtEarlierView === true);
  const showAgain = () => setNumReturns((number) => number + 1);
  return { viewport, failure, isAtEarlierView, ref: setElement, showAgain };
}

/** Returns a view of the whole model, for a model without saved ones. */
async function createView(connection: VarnixConnection, element: HTMLElement | null): Promise<ViewState> {
  const vpAspect = element?.clientHeight ? element.clientWidth / element.clientHeight : undefined;
  const view = await createDefaultView(connection, { vpAspect });
  if (view instanceof ViewState3d) {
    const style = view.getDisplayStyle3d();
    // White walls are lost on a pale sky without their edges.
    style.viewFlags = style.viewFlags.with("visibleEdges", true);
    Object.assign(style, getPaperSurroundings(style.environment));
  }
  return view;
}
