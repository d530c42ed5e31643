import { type RefCallback, useCallback, useRef, useState } from "react";
import { useOwnWindow } from "#ui/kit/theme/useOwnWindow.ts";
import { useResizeObserver } from "./useResizeObserver.ts";

/** Returns a reference for a container, and its width in pixels: 0 until there is one. */
export function useContainerWidth<T extends HTMLElement>(
  watchResizes = true,
): readonly [ref: RefCallback<T>, width: number] {
  const [width, setWidth] = useState(0);
  const [observe, observer] = useResizeObserver<T>(useCallback((rect) => setWidth(rect.width), []));
  const latestObserver = useRef(observer);
  latestObserver.current = observer;
  const ref = useCallback(
    (element: T | null) => {
      if (element) setWidth(element.getBoundingClientRect().width);
      if (watchResizes) observe(element);
      else latestObserver.current?.disconnect();
    },
    [observe, watchResizes],
  );
  return [ref, width];
}

/** Returns a reference for an element. `onIntersect` is called when it comes into view: the first time only, or each time. */
export function useIntersection<T extends Element>(
  onIntersect: () => void,
  { root, rootMargin, threshold }: IntersectionObserverInit = {},
  once = true,
): RefCallback<T> {
  const view = useOwnWindow();
  const cleanup = useRef(() => {});
  return useCallback(
    (element: T | null) => {
      cleanup.current();
      cleanup.current = () => {};
      if (!element) return;
      const observer = new view.IntersectionObserver(
        ([entry]) => {
          if (!entry?.isIntersecting) return;
          if (once) observer.disconnect();
          onIntersect();
        },
        { root, rootMargin, threshold },
      );
      observer.observe(element);
      cleanup.current = () => observer.disconnect();
    },
    [onIntersect, root, rootMargin, threshold, once, view],
  );
}
