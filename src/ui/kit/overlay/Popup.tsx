import { type CSSProperties, type ReactNode, useEffect, useLayoutEffect, useMemo, useRef, useState } from "react";
import { isHtmlElement } from "#ui/kit/foundation/documents.ts";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { getInitialFocusElement, type InitialFocus } from "./focus.ts";
import { popupPlacements, RelativePosition } from "./RelativePosition.ts";
import { leaveToOpener } from "./tabStops.ts";
import { useAnchored } from "./useAnchored.ts";
import { OverlayPortal, useOverlay, useZIndex } from "./useOverlay.tsx";
import "./Popup.css";

export interface PopupProps {
  readonly isOpen?: boolean;
  /** What the popup stands beside. */
  readonly target?: HTMLElement | null;
  readonly position?: RelativePosition;
  /** Pixels from the left and the top of the window, for a popup without a target. */
  readonly left?: number;
  readonly top?: number;
  /** Pixels between target and popup. */
  readonly offset?: number;
  /** Opens to another side where there is no room. */
  readonly autoflip?: boolean;
  /** Keeps the popup inside the window. */
  readonly edgeLimit?: boolean;
  readonly showArrow?: boolean;
  readonly showShadow?: boolean;
  /** A pinned popup stays until its owner closes it. */
  readonly isPinned?: boolean;
  /** Closes also when somebody presses into another popup. */
  readonly closeOnNestedPopupOutsideClick?: boolean;
  /** Decides instead of the popup what a press outside does. */
  readonly onOutsideClick?: (event: PointerEvent) => void;
  readonly onContextMenu?: (event: MouseEvent) => void;
  readonly closeOnContextMenu?: boolean;
  readonly closeOnEnter?: boolean;
  readonly onEnter?: () => void;
  readonly onOpen?: () => void;
  readonly onClose?: () => void;
  /** Moves the focus into the popup, and back when it closes. */
  readonly moveFocus?: boolean;
  readonly className?: string;
  readonly style?: CSSProperties;
  readonly role?: string;
  readonly "aria-label"?: string;
  readonly children?: ReactNode;
}

/** A box beside a target, or anywhere. Its owner opens and closes it, and is notified when it closes itself. */
export function Popup({ isOpen = false, onOpen, onClose, ...props }: PopupProps) {
  const [isShown, setShown] = useState(isOpen);
  useEffect(() => setShown(isOpen), [isOpen]);
  const latest = useRef({ onOpen, onClose });
  latest.current = { onOpen, onClose };
  const wasShown = useRef(false);
  useEffect(() => {
    if (isShown === wasShown.current) return;
    wasShown.current = isShown;
    if (isShown) latest.current.onOpen?.();
    else latest.current.onClose?.();
  }, [isShown]);
  return isShown && <PopupBox {...props} onCloseRequest={() => setShown(false)} />;
}

/** Jumps that are smaller than this many pixels are not followed. */
const jitter = 3;

function PopupBox({
  target,
  position = RelativePosition.Bottom,
  left = 0,
  top = 0,
  offset = 4,
  autoflip,
  edgeLimit,
  showArrow,
  showShadow = true,
  isPinned,
  closeOnNestedPopupOutsideClick,
  onOutsideClick,
  onContextMenu,
  closeOnContextMenu = true,
  closeOnEnter = true,
  onEnter,
  moveFocus = false,
  className,
  style,
  children,
  onCloseRequest,
  ...attributes
}: Omit<PopupProps, "isOpen" | "onOpen" | "onClose"> & { readonly onCloseRequest: () => void }) {
  const [box, setBox] = useState<HTMLElement | null>(null);
  const zIndex = useZIndex("dialog-popup");
  const [placement, positionClass] = popupPlacements[position];
  const point = useMemo(() => ({ getBoundingClientRect: () => new DOMRect(left, top, 0, 0) }), [left, top]);
  const floating = useAnchored({
    isOpen: true,
    anchor: target ?? point,
    placement: target ? placement : "bottom-start",
    distance: target ? offset + (showArrow ? 9 : 0) : 0,
    margin: 0,
    autoflip,
    edgeLimit,
  });
  // Drawn again, the box doesn't grow once more, unless it stands elsewhere.
  const [endedPlacement, setEndedPlacement] = useState<string>();
  const shownClass =
    floating.placement === placement
      ? positionClass
      : popupPlacements.find(([name]) => name === floating.placement)?.[1];
  const place = useRef({ x: 0, y: 0, placement: "" });
  const { x, y } = floating;
  const last = place.current;
  if (last.placement !== floating.placement || Math.abs(last.x - x) >= jitter || Math.abs(last.y - y) >= jitter)
    place.current = { x, y, placement: floating.placement };

  useFocusInside(box, moveFocus);

  useOverlay(box, {
    zIndex,
    onPressOutside: (event) => {
      const pressed = event.target as Element;
      if (isPinned || (!closeOnNestedPopupOutsideClick && isInCorePopup(pressed))) return;
      if (onOutsideClick) onOutsideClick(event);
      // The target's own click closes the popup that it has opened.
      else if (!target?.contains(pressed)) onCloseRequest();
    },
    onKeyDown: (event) => {
      if (event.key === "Tab") return leaveToOpener(box, target, event);
      if (isPinned) return false;
      if (event.key === "Escape") {
        onCloseRequest();
        return true;
      }
      // Enter on a button presses it.
      if (event.key !== "Enter" || (event.target as Element).closest("button, a, textarea, summary")) return false;
      if (closeOnEnter) onCloseRequest();
      else onEnter?.();
      return true;
    },
  });

  const windowHandlers = useRef({ onContextMenu: (_: MouseEvent) => {}, onScroll: () => {} });
  windowHandlers.current = {
    onContextMenu: (event) => {
      if (box?.contains(event.target as Node)) return;
      if (onContextMenu) onContextMenu(event);
      else if (closeOnContextMenu) onCloseRequest();
    },
    onScroll: onCloseRequest,
  };
  useEffect(() => {
    const window = box?.ownerDocument.defaultView;
    if (!window) return;
    const hearContextMenu = (event: MouseEvent) => windowHandlers.current.onContextMenu(event);
    const hearScroll = () => windowHandlers.current.onScroll();
    window.addEventListener("contextmenu", hearContextMenu);
    window.addEventListener("scroll", hearScroll);
    return () => {
      window.removeEventListener("contextmenu", hearContextMenu);
      window.removeEventListener("scroll", hearScroll);
    };
  }, [box]);

  const setElement = useMemo(() => {
    const { setFloating } = floating.refs;
    return (element: HTMLElement | null) => {
      setFloating(element);
      setBox(element);
    };
  }, [floating.refs]);
  return (
    <OverlayPortal zIndex={zIndex} target={target}>
      <div
        {...attributes}
        ref={setElement}
        className={joinClasses(
          "core-popup",
          target && shownClass,
          showShadow && "core-popup-shadow",
          showArrow && "arrow",
          endedPlacement === floating.placement && "core-animation-ended",
          className,
        )}
        onAnimationEnd={({ target, currentTarget }) =>
          target === currentTarget && setEndedPlacement(floating.placement)
        }
        style={
          {
            "--core-popup-target-middle": `${(target?.offsetWidth ?? 0) / 2}px`,
            ...style,
            position: "fixed",
            left: place.current.x,
            top: place.current.y,
            zIndex,
          } as CSSProperties
        }
      >
        {children}
      </div>
    </OverlayPortal>
  );
}

/** Whether an element stands in a popup. */
export function isInCorePopup(element: Element): boolean {
  return element.closest("div.core-popup") !== null;
}

/** Where the focus goes back to from each box, the nearest place first. */
const returnPlaces = new WeakMap<Element, readonly Element[]>();

/** Moves the focus into a box that opens, to its first control by default, and back when the box closes. */
export function useFocusInside(box: HTMLElement | null, isWanted = true, initialFocus?: InitialFocus): void {
  const placesBefore = useRef<readonly Element[]>([]);
  // Once the box is drawn, one of its fields may have the focus. The menu that it was opened from may be gone even before.
  const { activeElement: focused } = document;
  if ((!box || !isWanted) && focused !== document.body) placesBefore.current = listReturnPlaces(focused);
  useLayoutEffect(() => {
    if (!box || !isWanted) return;
    const { activeElement, body } = box.ownerDocument;
    const isKnown = activeElement !== body && !box.contains(activeElement);
    const places = isKnown ? listReturnPlaces(activeElement) : placesBefore.current;
    returnPlaces.set(box, places);
    if (!box.contains(activeElement))
      ((getInitialFocusElement(box, initialFocus) as HTMLElement | undefined) ?? box).focus({ preventScroll: true });
    return () => {
      // Once the box is removed, along with all that was opened from it.
      queueMicrotask(() => {
        const { activeElement, body } = box.ownerDocument;
        // A box that is only hidden still has it.
        const isLost = activeElement === null || activeElement === body || box.contains(activeElement);
        const found = returnPlaces.get(box) ?? places;
        if (isLost) focusFirstOf(found, box.ownerDocument);
        else handOver(activeElement, found);
      });
    };
  }, [box, isWanted, initialFocus]);
}

/** Returns an element and, should it be gone by then, where the focus goes back to from the boxes around it. */
function listReturnPlaces(element: Element | null): readonly Element[] {
  if (!element) return [];
  for (let outer: Element | null = element; outer; outer = outer.parentElement) {
    const places = returnPlaces.get(outer);
    if (places) return [element, ...places];
  }
  return [element];
}

/** Lets a box that opened while another one closed, and so knows no place to go back to, take the places of that one. */
function handOver(focused: Element, places: readonly Element[]): void {
  for (let outer: Element | null = focused; outer; outer = outer.parentElement) {
    const known = returnPlaces.get(outer);
    if (known?.length === 0) returnPlaces.set(outer, places);
    if (known) return;
  }
}

function focusFirstOf(places: readonly Element[], document: Document): void {
  for (const place of places) {
    if (!isHtmlElement(place) || place.ownerDocument !== document) continue;
    place.focus({ preventScroll: true });
    if (document.activeElement === place) return;
  }
}
