/** Where a menu extends to from its anchor point. `BottomRight` puts its top left corner there. */
export const ContextMenuDirection = {
  None: "",
  TopLeft: "top left",
  Top: "top",
  TopRight: "top right",
  Left: "left",
  Center: "center",
  Right: "right",
  BottomLeft: "bottom left",
  Bottom: "bottom",
  BottomRight: "bottom right",
} as const;
export type ContextMenuDirection = (typeof ContextMenuDirection)[keyof typeof ContextMenuDirection];

/** Returns the style classes of a direction; those of `BottomRight` when it is missing. */
export function getCSSClassNameFromDirection(
  direction: ContextMenuDirection = ContextMenuDirection.BottomRight,
): string {
  if (direction === ContextMenuDirection.None) return "";
  return direction
    .split(" ")
    .map((side) => `core-context-menu-${side}`)
    .join(" ");
}

/** Returns the direction in which a menu fits best into the window, given where it stands with the present one. */
export function autoFlip(
  direction: ContextMenuDirection,
  { left, top, right, bottom }: Pick<DOMRectReadOnly, "left" | "top" | "right" | "bottom">,
  windowWidth: number,
  windowHeight: number,
): ContextMenuDirection {
  if (direction === ContextMenuDirection.None || direction === ContextMenuDirection.Center) return direction;
  const vertical = flipAxis(direction, "top", "bottom", top, bottom, windowHeight);
  const horizontal = flipAxis(direction, "left", "right", left, right, windowWidth);
  return [vertical, horizontal].filter(Boolean).join(" ") as ContextMenuDirection;
}

function flipAxis<Side extends string>(
  direction: string,
  before: Side,
  after: Side,
  low: number,
  high: number,
  limit: number,
): Side | "" {
  const side = direction.includes(before) ? before : direction.includes(after) ? after : "";
  const size = high - low;
  if (side === after) return high > limit && low - size >= Math.min(0, limit - high) ? before : after;
  if (side === before) return low < 0 && high + size <= Math.max(limit, limit - low) ? after : before;
  // Centred: it leans away from the edge that it would cross.
  return high > limit ? before : low < 0 ? after : "";
}
