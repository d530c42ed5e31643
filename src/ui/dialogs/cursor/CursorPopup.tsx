/*
 * Draws the popups that follow the pointer, side by side where they share a side. The renderer
 * subscribes to the manager, stacks the popups by priority and draws each through a portal into
 * the body of its target document. Each popup measures itself and reports its size to the manager,
 * and the stacking uses that size to move the next ones outwards.
 */
import type { Placement } from "@floating-ui/react";
import { type ReactNode, useLayoutEffect, useRef, useState, useSyncExternalStore } from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import type { RelativePosition } from "#ui/kit/overlay/RelativePosition.ts";
import { OverlayPortal, useZIndex } from "#ui/kit/overlay/useOverlay.tsx";
import { type CursorPopupInfo, CursorPopupManager, fadeOutTime } from "./CursorPopupManager.ts";
import { adjustOffset, getDimension, getPopupRect, type PopupSize } from "./popupPlaces.ts";
import "./CursorPopup.css";

interface Place {
  readonly x: number;
  readonly y: number;
}

export interface CursorPopupProps {
  readonly id: string;
  readonly content: ReactNode;
  /** Where the pointer is. */
  readonly pt: Place;
  readonly offset: Place;
  readonly relativePosition: RelativePosition;
  /** In place of the relative position. */
  readonly placement?: Placement;
  readonly title?: string;
  /**
   * Off when left out here, whereas the renderer turns it on unless the popup's options say
   * otherwise.
   */
  readonly shadow?: boolean;
  readonly isFadingOut?: boolean;
  /** Called when the popup has another size than before. */
  readonly onSizeKnown?: (size: PopupSize) => void;
}

/** A small box on one side of the pointer. */
export function CursorPopup({
  id,
  content,
  pt,
  offset,
  relativePosition,
  placement,
  title,
  shadow,
  isFadingOut,
  onSizeKnown,
}: CursorPopupProps) {
  const element = useRef<HTMLDivElement>(null);
  // No box measures -1, so the first measurement always counts as a change and is reported, even
  // for an empty box.
  const [size, setSize] = useState<PopupSize>({ width: -1, height: -1 });
  // Runs after every render, since new content may change the size; the comparison below keeps
  // this from looping. As a layout effect it corrects the place before the browser paints.
  useLayoutEffect(() => {
    if (!element.current) return;
    const { width, height } = element.current.getBoundingClientRect();
    if (width === size.width && height === size.height) return;
    onSizeKnown?.({ width, height });
    setSize({ width, height });
  });
  const { left, top } = getPopupRect(pt, offset, size, placement ?? relativePosition);
  return (
    <div
      ref={element}
      data-item-id={id}
      className={joinClasses("uifw-cursor-popup", shadow && "uifw-shadow", isFadingOut && "uifw-fading-out")}
      style={{ left, top, transitionDuration: `${fadeOutTime}ms` }}
    >
      {title !== undefined && <div className="uifw-title">{title}</div>}
      {content}
    </div>
  );
}

/**
 * Kept outside the component so that it stays the same function; React would subscribe anew at
 * each render otherwise.
 */
const subscribe = (onChange: () => void) => CursorPopupManager.onCursorPopupsChangedEvent.addListener(onChange);

/** Draws all that follows the pointer, in whichever window that is. */
export function CursorPopupRenderer() {
  // A new `popups` value is what makes React draw again. The pointer is merely read while drawing
  // and isn't subscribed to.
  const popups = useSyncExternalStore(subscribe, () => CursorPopupManager.popups);
  const zIndex = useZIndex("cursor-overlay");
  return stackPopups(popups).map(({ popup, offset }) => (
    <OverlayPortal key={popup.id} zIndex={zIndex} target={popup.targetDocument?.body}>
      <CursorPopup
        id={popup.id}
        content={popup.content}
        pt={CursorPopupManager.pointer}
        offset={offset}
        relativePosition={popup.renderRelativePosition}
        title={popup.options?.title}
        shadow={popup.options?.shadow ?? true}
        isFadingOut={popup.cancelFadeOut !== undefined}
        onSizeKnown={(size) => CursorPopupManager.setPopupSize(popup.id, size)}
      />
    </OverlayPortal>
  ));
}

/** Pixels between two popups. */
const stackGap = 4;

/** Puts popups on the same side of the pointer one behind the other. */
function stackPopups(popups: readonly CursorPopupInfo[]) {
  // Pixels already used on each side, gaps included.
  const taken = new Map<RelativePosition, number>();
  // `toSorted` makes a copy, as the manager's array mustn't be reordered. The highest priority
  // comes first and so lies nearest to the pointer; equal ones keep their order.
  return popups
    .toSorted((a, b) => b.priority - a.priority)
    .map((popup) => {
      const side = popup.renderRelativePosition;
      const before = taken.get(side) ?? 0;
      // For sizes of 20 and 30 on one side, `before` is 0, then 24, then 58. A popup not yet
      // measured takes no room, so those behind it move once its size is known.
      if (popup.popupSize) taken.set(side, before + getDimension(popup.popupSize, side) + stackGap);
      return { popup, offset: adjustOffset(popup.offset, side, before) };
    });
}
