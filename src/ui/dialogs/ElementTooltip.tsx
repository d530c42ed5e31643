import { type CSSProperties, type ReactNode, useLayoutEffect, useRef, useState, useSyncExternalStore } from "react";
import { QoUiEvent } from "#core/events/QoUiEvent.ts";
import type { ToolTipOptions } from "#frontend/services/NotificationManager.ts";
import { getWindow } from "#ui/kit/foundation/documents.ts";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { type Message, MessageRenderer } from "#ui/kit/overlay/MessageRenderer.tsx";
import { OverlayPortal, useZIndex } from "#ui/kit/overlay/useOverlay.tsx";
import type { PopupSize } from "./cursor/popupPlaces.ts";
import { getPopupPosition } from "./placeInContainer.ts";

interface Place {
  readonly x: number;
  readonly y: number;
}

export interface ElementTooltipChangedEventArgs {
  readonly isTooltipVisible: boolean;
  /** The element that the tooltip belongs to. */
  readonly el?: HTMLElement;
  readonly message: Message;
  /** In pixels from the element's top left; its middle unless given. */
  readonly pt?: Place;
  readonly options?: ToolTipOptions;
}

const hidden: ElementTooltipChangedEventArgs = { isTooltipVisible: false, message: "" };
let shown = hidden;
let isHalted = false;

/** The one tooltip that tools show over a view, or over any other element. */
export const ElementTooltip = {
  onElementTooltipChangedEvent: new QoUiEvent<ElementTooltipChangedEventArgs>(),

  get isTooltipVisible(): boolean {
    return shown.isTooltipVisible;
  },

  /** Whether none may be shown for now. Halting hides the one that is there. */
  get isTooltipHalted(): boolean {
    return isHalted;
  },
  set isTooltipHalted(value: boolean) {
    isHalted = value;
    if (value && shown.isTooltipVisible) ElementTooltip.hideTooltip();
  },

  showTooltip(el: HTMLElement, message: Message, pt?: Place, options?: ToolTipOptions): void {
    if (isHalted) return;
    shown = { isTooltipVisible: true, el, message, pt, options };
    ElementTooltip.onElementTooltipChangedEvent.emit(shown);
  },

  hideTooltip(): void {
    shown = hidden;
    ElementTooltip.onElementTooltipChangedEvent.emit(shown);
  },
};

const subscribe = (onChange: () => void) => ElementTooltip.onElementTooltipChangedEvent.addListener(onChange);

/** Shows the tooltip of the page. One is enough for all windows. */
export function ElementTooltipComponent() {
  const { isTooltipVisible, el, message, pt } = useSyncExternalStore(subscribe, () => shown);
  const [size, setSize] = useState({ width: 0, height: 0 });
  const zIndex = useZIndex("tooltip");
  if (!isTooltipVisible || !el) return null;
  const middle = { x: el.clientWidth / 2, y: el.clientHeight / 2 };
  const position = getPopupPosition(el, pt ?? middle, { x: 20, y: 20 }, size);
  return (
    <OverlayPortal zIndex={zIndex} target={el}>
      <Tooltip position={makeWay(position, size, el)} style={{ zIndex }} onSizeChanged={setSize}>
        <MessageRenderer message={message} />
      </Tooltip>
    </OverlayPortal>
  );
}

/** Moves a tooltip below the boxes and fields that follow the pointer, or above them where there is no room. */
function makeWay({ x, y }: Place, { width, height }: PopupSize, target: HTMLElement): Place {
  const { ownerDocument: targetDocument } = target;
  const gap = 4;
  let top = y;
  for (const popup of [...targetDocument.querySelectorAll(".uifw-cursor-popup"), ...target.querySelectorAll("input")]) {
    const box = popup.getBoundingClientRect();
    if (x > box.right || x + width < box.left || top > box.bottom || top + height < box.top) continue;
    const hasRoom = box.bottom + gap + height <= getWindow(targetDocument).innerHeight;
    top = hasRoom ? box.bottom + gap : box.top - gap - height;
  }
  return { x, y: top };
}

export interface TooltipProps {
  /** In the window. */
  readonly position?: Place;
  readonly icon?: ReactNode;
  readonly onSizeChanged?: (size: { readonly width: number; readonly height: number }) => void;
  readonly className?: string;
  readonly style?: CSSProperties;
  readonly children?: ReactNode;
}

/** A small text at a place. It tells its size, so that its owner can keep it in sight. */
export function Tooltip({ position = { x: 0, y: 0 }, icon, onSizeChanged, className, style, children }: TooltipProps) {
  const element = useRef<HTMLDivElement>(null);
  const lastSize = useRef({ width: 0, height: 0 });
  useLayoutEffect(() => {
    if (!element.current) return;
    const { width, height } = element.current.getBoundingClientRect();
    if (width === lastSize.current.width && height === lastSize.current.height) return;
    lastSize.current = { width, height };
    onSizeChanged?.(lastSize.current);
  });
  return (
    <div
      ref={element}
      role="tooltip"
      className={joinClasses("dxu-tooltip", className)}
      style={{ pointerEvents: "none", position: "fixed", ...style, left: position.x, top: position.y }}
    >
      {icon}
      {children}
    </div>
  );
}
