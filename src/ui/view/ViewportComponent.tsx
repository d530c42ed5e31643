import { type ComponentPropsWithRef, type Ref, useContext, useEffect, useState } from "react";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { ViewState } from "#frontend/view/ViewState.ts";
import { ViewState3d } from "#frontend/view/ViewState3d.ts";
import { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { getWindow } from "#ui/kit/foundation/documents.ts";
import { useLatestRef } from "#ui/kit/foundation/lifecycleHooks.ts";
import { useMediaQuery } from "#ui/kit/foundation/useMediaQuery.ts";
import { useRefs } from "#ui/kit/foundation/useRefs.ts";
import { isClosingPress } from "#ui/kit/overlay/overlays.ts";
import { ThemeContext } from "#ui/kit/theme/ThemeContext.ts";
import { getThemedSurroundings } from "./getThemedSurroundings.ts";
import { NavigationLink, type TentativePointSource } from "./NavigationLink.ts";

export interface ViewportComponentProps extends Omit<ComponentPropsWithRef<"div">, "children"> {
  /** The open model. It has one viewport, whatever views of it are shown one after another. */
  readonly varnix: VarnixConnection | undefined;
  /** The loaded view to show. The viewport flies on to the next one. Views of another model than `varnix` are awaited. */
  readonly viewState: ViewState | undefined;
  /** Gets the viewport once it is created, and `null` when it is gone. */
  readonly viewportRef?: Ref<ScreenViewport>;
  /** Creates the viewport in place of `ScreenViewport`. */
  readonly screenViewportOverride?: Pick<typeof ScreenViewport, "create">;
  /** Replaces the point to turn about that people have marked in the app. */
  readonly tentativePointOverride?: TentativePointSource;
}

/**
 * Shows a view of a model, and turns it with the navigation aids. Attributes go to the element that the view fills, which
 * needs a size. The viewport is kept when that element moves, also into another window.
 */
export function ViewportComponent({
  varnix,
  viewState,
  viewportRef,
  screenViewportOverride,
  tentativePointOverride,
  ref,
  style,
  ...attributes
}: ViewportComponentProps) {
  const [element, setElement] = useState<HTMLDivElement | null>(null);
  const [viewport, setViewport] = useState<ScreenViewport | null>(null);
  const keepViewport = useRefs(viewportRef, setViewport);
  const view = viewState?.varnix === varnix ? viewState : undefined;
  const model = view?.varnix;
  const latest = useLatestRef({ view, screenViewportOverride, tentativePointOverride, keepViewport });
  useThemedSurroundings(view, viewport);

  useEffect(() => {
    if (!element || !model) return;
    const resources = new DisposableStack();
    const open = () => {
      const { view, screenViewportOverride: factory = ScreenViewport, tentativePointOverride } = latest.current;
      if (!view) return;
      const onChange = (viewport: ScreenViewport | null) => latest.current.keepViewport(viewport);
      resources.use(openViewport(factory.create(element, view), tentativePointOverride, onChange));
    };
    resources.defer(whenLaidOut(element, open));
    return () => resources.dispose();
  }, [element, model, latest]);

  useEffect(() => {
    if (view && viewport && !viewport.isDisposed && viewport.varnix === view.varnix) viewport.changeView(view);
  }, [view, viewport]);

  const rootStyle = { position: "relative", width: "100%", height: "100%", overflow: "hidden", ...style } as const;
  return (
    <div
      {...attributes}
      ref={useRefs(ref, setElement)}
      style={rootStyle}
      onPointerDownCapture={(event) => {
        attributes.onPointerDownCapture?.(event);
        // The tools don't hear of it: who closes a menu has not clicked on the model.
        if (event.button === 0 && isClosingPress(event.nativeEvent)) event.preventDefault();
      }}
    />
  );
}

/**
 * Opens a viewport for the view. `onChange` gets it, and `null` when it is closed by its owner, the model or the app.
 */
function openViewport(
  viewport: ScreenViewport,
  tentativePoint: TentativePointSource | undefined,
  onChange: (viewport: ScreenViewport | null) => void,
): Disposable {
  const { viewManager } = VarnixApp;
  viewManager.addViewport(viewport);
  const link = new NavigationLink(viewport, tentativePoint);
  const drop = () => viewManager.dropViewport(viewport);
  const stopFollowingWindow = whenWindowCloses(viewport.parentDiv, drop);
  const stopListening = viewManager.onViewClose.addListener((closed) => {
    if (closed !== viewport) return;
    stopListening();
    stopFollowingWindow();
    link.dispose();
    onChange(null);
  });
  onChange(viewport);
  return { [Symbol.dispose]: drop };
}

/** Calls back when the window that shows an element now has closed, and nobody has moved the element elsewhere. */
function whenWindowCloses(element: HTMLElement, callback: () => void): () => void {
  const { ownerDocument } = element;
  const stop = new AbortController();
  const onHide = () => {
    setTimeout(() => {
      if (!stop.signal.aborted && element.ownerDocument === ownerDocument) callback();
    });
  };
  getWindow(element).addEventListener("pagehide", onHide, { once: true, capture: true, signal: stop.signal });
  return () => stop.abort();
}

/** Calls back once an element has a size. Returns a function that ends the wait. */
function whenLaidOut(element: HTMLElement, callback: () => void): () => void {
  const hasSize = () => element.clientWidth > 0 && element.clientHeight > 0;
  if (hasSize()) {
    callback();
    return () => {};
  }
  const observer = new (getWindow(element).ResizeObserver)(() => {
    if (!hasSize()) return;
    observer.disconnect();
    callback();
  });
  observer.observe(element);
  return () => observer.disconnect();
}

/** Shows what lies behind the model in the colours of the theme: in the first view, and in those that follow it. */
function useThemedSurroundings(view: ViewState | undefined, viewport: ScreenViewport | null): void {
  const theme = useContext(ThemeContext)?.theme;
  const prefersDark = useMediaQuery("(prefers-color-scheme: dark)");
  const isDark = theme === "dark" || (theme === "os" && prefersDark);
  useEffect(() => {
    if (!isDark) return;
    let restore = darken(viewport?.isDisposed === false ? viewport.view : view);
    const stopFollowing = viewport?.onChangeView.addListener(() => {
      restore();
      restore = darken(viewport.view);
    });
    return () => {
      stopFollowing?.();
      restore();
    };
  }, [view, viewport, isDark]);
}

/** Shows a pale sky as a dark one. Returns what undoes that. */
function darken(view: ViewState | undefined): () => void {
  if (!(view instanceof ViewState3d)) return () => {};
  const style = view.getDisplayStyle3d();
  const { environment, backgroundColor } = style;
  const themed = getThemedSurroundings({ environment, backgroundColor }, "dark");
  Object.assign(style, themed);
  return () => {
    // What people have chosen meanwhile stays.
    if (style.environment === themed.environment) Object.assign(style, { environment, backgroundColor });
  };
}
