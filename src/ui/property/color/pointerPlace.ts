/** What a press or a touch tells of its place. */
export type PointerLike =
  | { readonly pageX?: number; readonly pageY?: number }
  | { readonly touches: ArrayLike<{ readonly pageX: number; readonly pageY: number }> };

export interface PlaceInElement {
  /** From the element's corner, in pixels. Beyond it they are negative or greater than its size. */
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

/** Returns where in an element a press or a touch is; nothing for an event that has no place, as when a finger is lifted. */
export function getPlaceInElement(event: PointerLike, element: Element): PlaceInElement | undefined {
  const { pageX, pageY } = "touches" in event ? (event.touches[0] ?? {}) : event;
  if (typeof pageX !== "number" || typeof pageY !== "number") return undefined;
  const { left, top, width, height } = element.getBoundingClientRect();
  const { scrollX = 0, scrollY = 0 } = element.ownerDocument.defaultView ?? {};
  return { x: pageX - left - scrollX, y: pageY - top - scrollY, width, height };
}
