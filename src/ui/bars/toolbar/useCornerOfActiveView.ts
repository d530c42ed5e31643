import { type RefObject, useEffect, useRef } from "react";
import { useActiveViewport } from "#ui/stage/state/activeViewport.ts";

/** The least width of a view, in pixels, that has room for a corner beside the tools. */
const roomyWidth = 240;

/**
 * Keeps an element from the top right corner of the content in that corner of the active view, where several stand side by
 * side.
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
    const place = () => {
      const { right, width } = view.getBoundingClientRect();
      const offset = center.getBoundingClientRect().right - right;
      // There, the row of tools over the content may reach as far: the element stands below it.
      element.style.translate = offset > 1 && width >= roomyWidth ? `${-offset}px 3rem` : "";
    };
    const observer = new ResizeObserver(place);
    observer.observe(view);
    observer.observe(center);
    return () => {
      observer.disconnect();
      element.style.translate = "";
    };
  }, [view]);
  return corner;
}
