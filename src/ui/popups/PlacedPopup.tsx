import type { Placement } from "@floating-ui/react";
import { type ReactNode, useCallback, useLayoutEffect, useState } from "react";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";
import { getPopupRect, type PopupSize } from "#ui/dialogs/cursor/popupPlaces.ts";
import { getPopupPosition } from "#ui/dialogs/placeInContainer.ts";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { useRefs } from "#ui/kit/foundation/useRefs.ts";
import { useResizeObserver } from "#ui/kit/foundation/useResizeObserver.ts";
import type { Layer } from "#ui/kit/overlay/overlays.ts";
import { useFocusInside } from "#ui/kit/overlay/Popup.tsx";
import { OverlayPortal, useOverlay, useZIndex } from "#ui/kit/overlay/useOverlay.tsx";
import "./popups.css";

export interface PlacedPopupProps {
  /** What the place belongs to. */
  readonly el: HTMLElement;
  /** In pixels from the element's top left. */
  readonly pt: XAndY;
  /** Pixels between the place and the popup. */
  readonly offset: XAndY;
  /** The side of the place. Without it the popup begins there, and stays within the element. */
  readonly placement?: Placement;
  /** Called on Escape, and when people press somewhere else. Without it the popup leaves both to the page. */
  readonly onCancel?: () => void;
  readonly layer?: Layer;
  readonly moveFocus?: boolean;
  readonly className?: string;
  readonly "aria-label"?: string;
  readonly children?: ReactNode;
}

/** A box at a place of the page. Its owner closes it. */
export function PlacedPopup({
  el,
  pt,
  offset,
  placement,
  onCancel,
  layer = "toolbar-panels",
  moveFocus = false,
  className,
  children,
  ...attributes
}: PlacedPopupProps) {
  const [box, setBox] = useState<HTMLElement | null>(null);
  const [size, setSize] = useState<PopupSize>({ width: 0, height: 0 });
  const measure = useCallback(() => {
    if (!box) return;
    const { width, height } = box.getBoundingClientRect();
    setSize((before) => (before.width === width && before.height === height ? before : { width, height }));
  }, [box]);
  // Before the browser paints: nobody sees the popup at another place.
  useLayoutEffect(measure);
  const [observe] = useResizeObserver<HTMLElement>(measure);
  const zIndex = useZIndex(layer);
  useFocusInside(box, moveFocus);
  useOverlay(box, {
    zIndex,
    onPressOutside: onCancel,
    onKeyDown: ({ key }) => {
      if (key !== "Escape" || !onCancel) return false;
      onCancel();
      return true;
    },
  });
  const start = getPopupPosition(el, pt, placement ? { x: 0, y: 0 } : offset, size);
  const { left, top } = placement ? getPopupRect(start, offset, size, placement) : { left: start.x, top: start.y };
  return (
    <OverlayPortal zIndex={zIndex} target={el}>
      <div
        {...attributes}
        ref={useRefs<HTMLElement>(setBox, observe)}
        role={attributes["aria-label"] ? "dialog" : undefined}
        className={joinClasses("uifw-popup", className)}
        style={{ left, top, zIndex }}
      >
        {children}
      </div>
    </OverlayPortal>
  );
}
