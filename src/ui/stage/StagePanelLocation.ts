import type { PanelSide } from "./nineZone/NineZoneState.ts";

/** The panels of a screen. */
export const StagePanelLocation = { Top: 0, Left: 1, Right: 2, Bottom: 3 } as const;
export type StagePanelLocation = (typeof StagePanelLocation)[keyof typeof StagePanelLocation];

/** The sections of a panel, by their index. */
export const StagePanelSection = { Start: 0, End: 1 } as const;
export type StagePanelSection = (typeof StagePanelSection)[keyof typeof StagePanelSection];

const sides = ["top", "left", "right", "bottom"] as const;

export function getPanelSide(location: StagePanelLocation): PanelSide {
  return sides[location];
}
