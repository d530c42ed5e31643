/*
 * Ties a `ResizeObserver` to whatever element React hands to the reference. Each new element gets
 * an observer of its own, and the previous one is disconnected first.
 */
import { type RefCallback, useCallback, useRef, useState } from "react";
import { useOwnWindow } from "#ui/kit/theme/useOwnWindow.ts";

/** Returns a reference for an element whose size is watched. `onResize` is called in the frame after each change. */
export function useResizeObserver<T extends Element>(
  onResize: (contentRect: DOMRectReadOnly) => void,
): readonly [ref: RefCallback<T>, observer: ResizeObserver | undefined] {
  const view = useOwnWindow();
  const current = useRef<ResizeObserver>(undefined);
  // State, so that the caller is drawn again with a new observer. It keeps the last one even after
  // the element is gone.
  const [observer, setObserver] = useState<ResizeObserver>();
  const ref = useCallback(
    (element: T | null) => {
      current.current?.disconnect();
      current.current = undefined;
      if (!element) return;
      const created = new view.ResizeObserver((entries) => {
        view.requestAnimationFrame(() => {
          const [entry] = entries;
          // The element may have been replaced or removed before the frame came; its old size is
          // then dropped.
          if (entry && current.current === created) onResize(entry.contentRect);
        });
      });
      created.observe(element);
      current.current = created;
      setObserver(created);
    },
    [onResize, view],
  );
  return [ref, observer];
}
