import type { Placement } from "@floating-ui/react";

/** Where a popup stands beside its target. `BottomLeft` is below, and begins at the target's left side. */
export const RelativePosition = {
  Left: 0,
  Top: 1,
  Right: 2,
  Bottom: 3,
  TopLeft: 4,
  TopRight: 5,
  BottomLeft: 6,
  BottomRight: 7,
  LeftTop: 8,
  RightTop: 9,
} as const;
export type RelativePosition = (typeof RelativePosition)[keyof typeof RelativePosition];

/** Indexed by `RelativePosition`. */
export const popupPlacements: readonly (readonly [placement: Placement, className: string])[] = [
  ["left", "core-popup-left"],
  ["top", "core-popup-top"],
  ["right", "core-popup-right"],
  ["bottom", "core-popup-bottom"],
  ["top-start", "core-popup-top-left"],
  ["top-end", "core-popup-top-right"],
  ["bottom-start", "core-popup-bottom-left"],
  ["bottom-end", "core-popup-bottom-right"],
  ["left-start", "core-popup-left-top"],
  ["right-start", "core-popup-right-top"],
];
