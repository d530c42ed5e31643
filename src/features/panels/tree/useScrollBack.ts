import { type RefObject, useLayoutEffect, useRef } from "react";

/** Scrolls a tree back to where people have left it before something else took its place. */
export function useScrollBack(scroller: RefObject<HTMLElement | null>, isShown: boolean): void {
  const left = useRef(0);
  useLayoutEffect(() => {
    const element = scroller.current;
    if (!isShown || !element) return;
    element.scrollTop = left.current;
    const note = () => {
      left.current = element.scrollTop;
    };
    element.addEventListener("scroll", note, { passive: true });
    return () => element.removeEventListener("scroll", note);
  }, [scroller, isShown]);
}
