import { type RefObject, useLayoutEffect, useRef } from "react";
import { useOwnWindow } from "#ui/kit/theme/useOwnWindow.ts";

/** Reports the size of an element, now and on each change. Rounded to whole pixels, as the element is laid out. */
export function useLayoutResizeObserver(
  target: RefObject<Element | null> | (() => Element | null),
  onResize: (width: number, height: number) => void,
): void {
  const view = useOwnWindow();
  const latest = useRef({ target, onResize });
  latest.current = { target, onResize };
  useLayoutEffect(() => {
    const { target: source } = latest.current;
    const element = typeof source === "function" ? source() : source.current;
    if (!element) return;
    const observer = new view.ResizeObserver(([entry]) => {
      const { width = 0, height = 0 } = entry?.contentRect ?? {};
      latest.current.onResize(width, height);
    });
    observer.observe(element);
    return () => observer.disconnect();
  }, [view]);
}
