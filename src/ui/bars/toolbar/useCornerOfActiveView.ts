import { type RefObject, useEffect, useRef } from "react";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";
import { useActiveViewport } from "#ui/stage/state/activeViewport.ts";

/** The least width and height of a view, in pixels, that has room for a corner beside the tools. */
const roomyWidth = 240;
const roomyHeight = 200;
/** Between the corner and what it gives way to. */
const gap = 8;
const rowHeight = 48;

/**
 * Keeps an element from the top right corner of the content in that corner of the active view, where there are several. It
 * covers none of the tools over the content.
 */
export function useCornerOfActiveView(): RefObject<HTMLDivElement | null> {
  const corner = useRef<HTMLDivElement>(null);
  const view = useActiveViewport()?.parentDiv;
  useEffect(() => {
    const element = corner.current;
    const layout = element?.closest(".nz-standardLayout");
    const center = layout?.querySelector(":scope > .nz-centerContent");
    // A view may also stand in a panel or in another window.
    if (!element || !center || !view || !layout?.querySelector(":scope > .nz-appContent")?.contains(view)) return;
    const note = layout.querySelector(".uifw-tools-area > .uifw-note");
    const place = () => {
      element.style.translate = "";
      const { x, y } = findPlace(element, view.getBoundingClientRect(), center.getBoundingClientRect(), note);
      element.style.translate = `${x}px ${y}px`;
    };
    const observer = new ResizeObserver(place);
    for (const watched of [view, center, note]) if (watched) observer.observe(watched);
    return () => {
      observer.disconnect();
      element.style.translate = "";
    };
  }, [view]);
  return corner;
}

/** Returns how far the corner moves from where it stands in the whole content. */
export function findPlace(corner: HTMLElement, view: DOMRect, content: DOMRect, note: Element | null): XAndY {
  const x = view.right - content.right;
  const y = view.top - content.top;
  if (view.width < roomyWidth || view.height < roomyHeight || (x > -1 && y < 1)) return { x: 0, y: 0 };
  const { left, right, top, bottom } = corner.getBoundingClientRect();
  const findCover = (element: Element | null | undefined, down: number) => {
    const box = element?.getBoundingClientRect();
    const isCover =
      box && box.left < right + x && box.right > left + x && box.top < bottom + down && box.bottom > top + down;
    return isCover && box.width > 0 ? box : undefined;
  };
  // The row of tools over the content may reach as far once something is selected.
  const below = y < 1 ? y + rowHeight : y;
  const line = findCover(note, below);
  if (line) return { x, y: line.bottom + gap - top };
  const column = findCover(corner.parentElement?.querySelector(".uifw-vertical .uifw-toolbar"), below);
  return { x: column ? column.left - gap - right : x, y: below };
}
