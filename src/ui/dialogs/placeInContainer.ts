import { Point, Rectangle } from "#ui/kit/foundation/Rectangle.ts";

interface Size {
  readonly width: number;
  readonly height: number;
}

/** Moves a box by an offset, and then back into its container as far as it has left it. Returns its top left corner. */
export function offsetAndContainInContainer(
  bounds: Rectangle,
  { width, height }: Size,
  offset: { readonly x: number; readonly y: number } = { x: 20, y: 20 },
): Point {
  const { left, top } = bounds.offset(offset).containIn(new Rectangle(0, 0, width, height));
  return new Point(left, top);
}

/** Returns where a box of a size is placed, in the window, whose point is given within an element. It stays in the element. */
export function getPopupPosition(
  element: Element,
  { x, y }: { readonly x: number; readonly y: number },
  offset: { readonly x: number; readonly y: number },
  { width, height }: Size,
): Point {
  const container = element.getBoundingClientRect();
  const bounds = new Rectangle(x, y, x + width, y + height);
  return offsetAndContainInContainer(bounds, container, offset).offset({ x: container.left, y: container.top });
}
