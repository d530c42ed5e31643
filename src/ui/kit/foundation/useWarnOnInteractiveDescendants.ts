import { type RefObject, useEffect, useRef } from "react";
import { focusable } from "./getFocusableElements.ts";

/** Writes one warning to the console when an element holds a control, which people couldn't use there. */
export function useWarnOnInteractiveDescendants(element: RefObject<Element | null>, message: string): void {
  const isWarned = useRef(false);
  useEffect(() => {
    if (isWarned.current || !element.current) return;
    const controls = element.current.querySelectorAll<HTMLElement>(focusable);
    const control = Array.from(controls).find(({ tabIndex }) => tabIndex >= 0);
    if (!control) return;
    isWarned.current = true;
    console.warn(message, element.current, control);
  });
}
