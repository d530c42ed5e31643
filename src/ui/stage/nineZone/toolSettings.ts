import { LayoutError } from "./LayoutError.ts";
import { getTab, getTabLocation } from "./locations.ts";
import type { NineZoneState } from "./NineZoneState.ts";
import { checkIsFree } from "./widgetRecords.ts";

/** Docks a tab above the content as the tool settings. */
export function addDockedToolSettings(state: NineZoneState, tabId: string, hidden = false): NineZoneState {
  if (state.toolSettings) throw new LayoutError("Tool settings already exist");
  checkIsFree(state, tabId);
  return { ...state, toolSettings: { tabId, type: "docked", hidden } };
}

/** Makes a tab that is in a widget the tool settings. */
export function addWidgetToolSettings(state: NineZoneState, tabId: string): NineZoneState {
  if (state.toolSettings) throw new LayoutError("Tool settings already exist");
  getTab(state, tabId);
  if (!getTabLocation(state, tabId)) throw new LayoutError("Tab is not in a widget", () => ({ tabId }));
  return { ...state, toolSettings: { tabId, type: "widget" } };
}
