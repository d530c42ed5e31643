import { create } from "zustand";
import type { PanelSide } from "#ui/stage/nineZone/NineZoneState.ts";

/** The panel that is open over the content of a small window, which has room for one at a time. */
export const usePanelInSmallWindow = create<{ readonly side?: PanelSide }>(() => ({}));

export function openPanelInSmallWindow(side: PanelSide): void {
  usePanelInSmallWindow.setState({ side });
}

/** Does nothing when another panel is open by now. */
export function foldPanelInSmallWindow(side: PanelSide): void {
  if (usePanelInSmallWindow.getState().side === side) usePanelInSmallWindow.setState({ side: undefined });
}
