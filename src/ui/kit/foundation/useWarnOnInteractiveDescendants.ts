import { type RefObject, useEffect, useRef } from "react";

const interactive =
  'a[href], button, input:not([type="hidden"]), select, textarea, summary, [contenteditable]:not([contenteditable="false"]), [tabindex]:not([tabindex="-1"])';

/** Writes one warning to the console when an element holds a control, which people couldn't use there. */
export function useWarnOnInteractiveDescendants(element: RefObject<Element | null>, message: string): void {
  const isWarned = useRef(false);
  useEffect(() => {
    const control = isWarned.current ? null : element.current?.querySelector(interactive);
    if (!control) return;
    isWarned.current = true;
    console.warn(message, element.current, control);
  });
}
