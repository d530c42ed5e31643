import { type CSSProperties, useLayoutEffect, useSyncExternalStore } from "react";

interface PopoverOptions {
  readonly element: HTMLElement | null;
  /** `undefined` leaves the element as it is. */
  readonly open: boolean | undefined;
}

const popoverProps = { style: {} as CSSProperties, popover: "manual" } as const;

/**
 * Lifts an element above everything in its window, whatever order the style sheets give, as long as it is open.
 * Put the returned properties on it: without them it can't be lifted, with them it is hidden while it isn't open.
 */
export function usePopoverApi({ element, open }: PopoverOptions): typeof popoverProps {
  useLayoutEffect(() => {
    if (open !== undefined && element?.isConnected) element.togglePopover(open);
  }, [element, open]);
  return popoverProps;
}

/** Returns whether one element fills the whole screen: then no other is seen, unless it is lifted too. */
export function useIsScreenFilled(ownerDocument: Document): boolean {
  return useSyncExternalStore(
    (onChange) => {
      ownerDocument.addEventListener("fullscreenchange", onChange);
      return () => ownerDocument.removeEventListener("fullscreenchange", onChange);
    },
    () => ownerDocument.fullscreenElement !== null,
    () => false,
  );
}
