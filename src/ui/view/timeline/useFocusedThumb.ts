import { useLayoutEffect, useState } from "react";

/** Returns whether the thumb of the slider in a container has the focus. */
export function useFocusedThumb(sliderContainer: HTMLElement | null | undefined): boolean {
  const [thumb, setThumb] = useState<Element | null>(null);
  const [isFocused, setFocused] = useState(false);
  useLayoutEffect(() => {
    setThumb(sliderContainer?.querySelector(".components-timeline-thumb") ?? null);
  });
  useLayoutEffect(() => {
    if (!thumb) return;
    const onFocus = () => setFocused(true);
    const onBlur = () => setFocused(false);
    thumb.addEventListener("focus", onFocus);
    thumb.addEventListener("blur", onBlur);
    return () => {
      thumb.removeEventListener("focus", onFocus);
      thumb.removeEventListener("blur", onBlur);
    };
  }, [thumb]);
  return isFocused;
}
