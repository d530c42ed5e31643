/*
 * Draws a div and listens for presses on the document that holds it, passing those whose target
 * lies outside the div to the current `onOutsideClick`. The listener goes on when the effect runs
 * and comes off in its cleanup.
 */
import { type ComponentPropsWithRef, useEffect, useRef } from "react";
import { useLatestRef } from "#ui/kit/foundation/lifecycleHooks.ts";
import { useRefs } from "#ui/kit/foundation/useRefs.ts";

export interface DivWithOutsideClickProps extends ComponentPropsWithRef<"div"> {
  readonly onOutsideClick?: (event: PointerEvent) => void;
}

/** An element that reports presses anywhere else in its window. */
export function DivWithOutsideClick({ onOutsideClick, ref, ...attributes }: DivWithOutsideClickProps) {
  const element = useRef<HTMLDivElement>(null);
  const latest = useLatestRef(onOutsideClick);
  useEffect(() => {
    const ownerDocument = element.current?.ownerDocument;
    const hear = (event: PointerEvent) => {
      if (!element.current?.contains(event.target as Node)) latest.current?.(event);
    };
    // A press is heard as it bubbles up, so one whose propagation is stopped below the document
    // goes unreported.
    ownerDocument?.addEventListener("pointerdown", hear);
    return () => ownerDocument?.removeEventListener("pointerdown", hear);
  }, [latest]);
  return <div {...attributes} ref={useRefs(element, ref)} />;
}
