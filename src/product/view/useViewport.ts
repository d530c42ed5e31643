import { type Ref, type RefCallback, useCallback, useEffect, useState, useSyncExternalStore } from "react";
import { Id64, type Id64String } from "#core/ids/Id64.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { createDefaultView } from "#frontend/sheets/createDefaultView.ts";
import type { ViewState } from "#frontend/view/ViewState.ts";
import { ViewState3d } from "#frontend/view/ViewState3d.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";
import { getPaperSurroundings } from "#ui/view/getThemedSurroundings.ts";

export interface ViewportState {
  readonly varnix?: VarnixConnection;
  /** Absent until the first view is loaded. */
  readonly viewState?: ViewState;
  readonly viewport?: ScreenViewport;
  /** Why the view can't be shown. */
  readonly failure?: string;
  /** Whether people have gone back to where an earlier view was seen from. */
  readonly isAtEarlierView: boolean;
  /** Takes the element that the view fills. */
  readonly ref: RefCallback<HTMLElement>;
  /** Takes the viewport that shows the view. */
  readonly viewportRef: Ref<ScreenViewport>;
  /** Goes back to the saved view, from wherever people have moved to. */
  readonly showAgain: () => void;
}

/**
 * Loads a saved view of a model, to be shown by a `ViewportComponent`. The invalid id stands for a new view of the whole
 * model.
 */
export function useViewport(varnix: VarnixConnection | undefined, viewId: Id64String | undefined): ViewportState {
  const [element, setElement] = useState<HTMLElement | null>(null);
  const [viewState, setViewState] = useState<ViewState>();
  const [viewport, setViewport] = useState<ScreenViewport | null>(null);
  const [failure, setFailure] = useState<string>();
  const [numReturns, setNumReturns] = useState(0);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each return reads the saved view again
  useEffect(() => {
    setFailure(undefined);
    if (!varnix || viewId === undefined) return setViewState(undefined);
    let isWanted = true;
    const loading = Id64.isValid(viewId) ? varnix.views.load(viewId) : createView(varnix, element);
    loading.then(
      (loaded) => isWanted && setViewState(loaded),
      (error: unknown) => isWanted && setFailure(reportFailure(error)),
    );
    return () => {
      isWanted = false;
    };
  }, [varnix, viewId, numReturns]);

  const subscribe = useCallback(
    (onChange: () => void) => viewport?.onRender.addListener(onChange) ?? (() => {}),
    [viewport],
  );
  const isAtEarlierView = useSyncExternalStore(subscribe, () => viewport?.isAtEarlierView === true);
  const showAgain = () => setNumReturns((number) => number + 1);
  return {
    varnix,
    viewState,
    viewport: viewport ?? undefined,
    failure,
    isAtEarlierView,
    ref: setElement,
    viewportRef: setViewport,
    showAgain,
  };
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
