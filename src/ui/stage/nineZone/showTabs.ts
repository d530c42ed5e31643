import { bringToFront } from "./floatingWidgets.ts";
import {
  getTab,
  getTabLocation,
  getWidget,
  getWidgetLocation,
  isFloatingTabLocation,
  isPanelTabLocation,
  isPanelWidgetLocation,
  isPopoutTabLocation,
  type TabLocation,
} from "./locations.ts";
import type { NineZoneState, TabHomeState } from "./NineZoneState.ts";
import { expandPanel, updatePanelState } from "./panels.ts";
import {
  addRemovedTab,
  getAllTabsFromWidget,
  removeTabFromWidget,
  updateSavedTabState,
  updateTabState,
} from "./tabs.ts";
import { updateWidgetState } from "./widgetRecords.ts";

/** Opens a tab where it is, or where it was before it was hidden. */
export function openWidgetTab(state: NineZoneState, id: string): NineZoneState {
  if (isDockedToolSettings(state, id)) return setToolSettingsHidden(state, false);
  const [shown, location] = unhideTab(state, id);
  const active = updateWidgetState(shown, location.widgetId, { minimized: false, activeTabId: id });
  return isPanelTabLocation(location) ? expandPanel(active, location.side) : active;
}

/** Opens a tab, and brings it in front of what floats. */
export function showWidgetTab(state: NineZoneState, id: string): NineZoneState {
  const opened = openWidgetTab(state, id);
  const location = getTabLocation(opened, id);
  return isFloatingTabLocation(location) ? bringToFront(opened, location.floatingWidgetId) : opened;
}

/** Takes a tab out of its widget, and records its place. */
export function hideTab(state: NineZoneState, id: string): NineZoneState {
  const hidden = isDockedToolSettings(state, id) ? setToolSettingsHidden(state, true) : state;
  const loaded = updateTabState(hidden, id, { unloaded: false });
  return removeTabFromWidget(saveTabHome(loaded, id), id);
}

/**
 * Stops showing a tab that stays in its widget: another tab shows instead, else the widget is minimized, and a panel
 * of which nothing is left to show collapses.
 */
export function closeTab(state: NineZoneState, id: string): NineZoneState {
  if (isDockedToolSettings(state, id)) return setToolSettingsHidden(state, true);
  const isPoppedOut = isPopoutTabLocation(getTabLocation(state, id));
  const [shown, location] = unhideTab(isPoppedOut ? removeTabFromWidget(state, id) : state, id);
  const { tabs, activeTabId } = getWidget(shown, location.widgetId);
  if (activeTabId !== id) return shown;
  const other = tabs[tabs.indexOf(id) + 1] ?? tabs.at(-2);
  if (other) return updateWidgetState(shown, location.widgetId, { activeTabId: other });
  if (!isPanelTabLocation(location)) return updateWidgetState(shown, location.widgetId, { minimized: true });
  const isOnlyOneOpen = shown.panels[location.side].widgets.every(
    (widgetId) => widgetId === location.widgetId || shown.widgets[widgetId]?.minimized,
  );
  if (isOnlyOneOpen) return updatePanelState(shown, location.side, { collapsed: true });
  return updateWidgetState(shown, location.widgetId, { minimized: true });
}

/** Records where a tab is, for when it comes back. A tab with a window of its own comes back to where it was before. */
export function saveTabHome(state: NineZoneState, id: string): NineZoneState {
  const location = getTabLocation(state, id);
  if (!location || isPopoutTabLocation(location)) return state;
  const { widgetId } = location;
  const tabIndex = getSavedTabIndex(state, widgetId, id);
  let home: TabHomeState;
  if (isFloatingTabLocation(location)) {
    const floatingWidget = state.floatingWidgets.byId[widgetId];
    if (!floatingWidget) return state;
    home = { widgetId, tabIndex, floatingWidget };
  } else {
    const place = getWidgetLocation(state, widgetId);
    home = { widgetId, side: location.side, widgetIndex: isPanelWidgetLocation(place) ? place.index : 0, tabIndex };
  }
  return updateSavedTabState(state, id, (savedTab) => {
    savedTab.home = home;
  });
}

/** Puts a tab that is in no widget back, and returns where it is then. */
export function unhideTab(state: NineZoneState, id: string): [NineZoneState, TabLocation] {
  const placed = getTabLocation(state, id) ? state : addRemovedTab(state, id);
  const location = getTabLocation(placed, id);
  if (!location) throw new Error(`The tab "${id}" has no place`);
  return [updateTabState(placed, id, { unloaded: false }), location];
}

/** Returns a tab's index among all that belong to its widget, hidden ones too. */
export function getSavedTabIndex(state: NineZoneState, widgetId: string, tabId: string): number {
  return getAllTabsFromWidget(state, widgetId).indexOf(tabId);
}

/** Returns the ids of an action, those with the highest index in their widget first. */
export function sortIndexes({ ids }: { readonly ids: readonly string[] }, state: NineZoneState): readonly string[] {
  const getIndex = (id: string): number | undefined => {
    const location = getTabLocation(state, id);
    return location && getWidget(state, location.widgetId).tabs.indexOf(id);
  };
  return ids.toSorted((a, b) => {
    const [first, second] = [getIndex(a), getIndex(b)];
    return first === undefined || second === undefined ? 0 : second - first;
  });
}

function isDockedToolSettings({ toolSettings }: NineZoneState, tabId: string): boolean {
  return toolSettings?.type === "docked" && toolSettings.tabId === tabId;
}

function setToolSettingsHidden(state: NineZoneState, hidden: boolean): NineZoneState {
  const { toolSettings } = state;
  if (toolSettings?.type !== "docked" || toolSettings.hidden === hidden) return state;
  getTab(state, toolSettings.tabId);
  return { ...state, toolSettings: { ...toolSettings, hidden } };
}
