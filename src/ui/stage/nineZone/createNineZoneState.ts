/*
 * Builds a layout without widgets or tabs, whose size of 0 by 0 counts as not measured yet.
 */
import { type NineZoneState, type PanelSide, type PanelState, type PanelsState, panelSides } from "./NineZoneState.ts";

/** Returns an empty layout. Each field that is given replaces the default one. */
export function createNineZoneState(args: Partial<NineZoneState> = {}): NineZoneState {
  return {
    floatingWidgets: { byId: {}, allIds: [] },
    popoutWidgets: { byId: {}, allIds: [] },
    panels: createPanelsState(),
    widgets: {},
    tabs: {},
    savedTabs: { byId: {}, allIds: [] },
    size: { height: 0, width: 0 },
    ...args,
  };
}

/**
 * The sides are named by position, so `panelSides` has to list left, right, top and bottom in this
 * order. A side given in `args` replaces the whole panel, without merging.
 */
export function createPanelsState(args: Partial<PanelsState> = {}): PanelsState {
  const [left, right, top, bottom] = panelSides.map(createPanelState);
  return { left, right, top, bottom, ...args };
}

function createPanelState(side: PanelSide): PanelState {
  return { side, widgets: [], maxWidgetCount: 2, collapsed: false, pinned: true, resizable: true };
}
