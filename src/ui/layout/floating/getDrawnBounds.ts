import { Rectangle } from "#ui/kit/foundation/Rectangle.ts";

/** Returns where a widget is in the area of the layout, as large as it is drawn. */
export function getDrawnBounds(
  element: HTMLElement | null,
  area: { readonly left: number; readonly top: number },
): Rectangle {
  if (!element) return new Rectangle();
  return Rectangle.create(element.getBoundingClientRect()).offset({ x: -area.left, y: -area.top });
}
