import { createContext, type ReactNode, useContext, useLayoutEffect, useRef } from "react";
import { createPortal } from "react-dom";
import { PortalContext } from "#ui/kit/theme/PortalContext.ts";
import { type Layer, layers, type Overlay, openOverlay } from "./overlays.ts";
import { useCloseWatcher } from "./useCloseWatcher.ts";

/** How high the overlay stands in which a component is drawn. */
const HeightContext = createContext(0);

/** Returns the z-index of a layer, or just above the overlay that the caller stands in, when that is higher. */
export function useZIndex(layer: Layer): number {
  return Math.max(layers[layer], useContext(HeightContext) + 1);
}

/** Keeps an overlay open as long as there is an element. The handlers may change meanwhile. */
export function useOverlay(
  element: HTMLElement | null,
  { zIndex, isModal, onKeyDown, onPressOutside }: Omit<Overlay, "element">,
): void {
  const latest = useRef({ onKeyDown, onPressOutside });
  latest.current = { onKeyDown, onPressOutside };
  useLayoutEffect(() => {
    if (!element) return;
    return openOverlay({
      element,
      zIndex,
      isModal,
      onKeyDown: (event) => latest.current.onKeyDown?.(event) ?? false,
      onPressOutside: (event) => latest.current.onPressOutside?.(event),
    });
  }, [element, zIndex, isModal]);
  useCloseWatcher({
    open: element !== null,
    setOpen: () => onKeyDown?.(new KeyboardEvent("keydown", { key: "Escape" })),
  });
}

export interface OverlayPortalProps {
  readonly zIndex: number;
  /** What the overlay belongs to. */
  readonly target?: Element | null;
  readonly children: ReactNode;
}

/** Draws its children above the page, in the window of the target or else of the nearest theme root. */
export function OverlayPortal({ zIndex, target, children }: OverlayPortalProps) {
  const portals = useContext(PortalContext);
  const isElsewhere = target && portals && target.ownerDocument !== portals.ownerDocument;
  const own = portals === undefined ? document.body : portals;
  const container = isElsewhere ? (target.closest(".dxu-root") ?? target.ownerDocument.body) : own;
  return container && createPortal(<HeightContext value={zIndex}>{children}</HeightContext>, container);
}
