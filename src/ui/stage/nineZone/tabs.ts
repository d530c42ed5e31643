/*
 * Moves tabs into and out of widgets, and works out where a tab goes that comes back. Removing a
 * tab from a widget leaves its entry in `savedTabs` alone; `addRemovedTab` later reads the home
 * recorded there and picks an existing widget, a new floating one or a new panel section. Each
 * function returns a new state and leaves the one it got unchanged, so calls are chained by
 * passing the result on. A tab is in one widget at most, which is checked at insertion.
 */
import { type Draft, produce } from "immer";
import { Guid } from "#core/ids/Guid.ts";
import { addFloatingWidget, containInArea, removeFloatingWidget } from "./floatingWidgets.ts";
import { LayoutError } from "./LayoutError.ts";
import {
  getTab,
  getTabLocation,
  getWidget,
  getWidgetLocation,
  isFloatingWidgetLocation,
  isPopoutWidgetLocation,
  listRecords,
} from "./locations.ts";
import type {
  FloatingTabHomeState,
  NineZoneState,
  PanelTabHomeState,
  SavedTabState,
  TabHomeState,
  TabState,
} from "./NineZoneState.ts";
import { getWidgetPanelSectionId, insertPanelWidget, removePanelWidget } from "./panels.ts";
import { removePopoutWidget } from "./popoutWidgets.ts";
import { checkIsFree, undockToolSettings, updateWidgetState } from "./widgetRecords.ts";

/** Where a tab goes that was in no place before. */
export const defaultHomeState: PanelTabHomeState = {
  widgetId: getWidgetPanelSectionId("left", 0),
  side: "left",
  widgetIndex: 0,
  tabIndex: 0,
};

export function isFloatingWidgetRestoreState(home: TabHomeState): home is FloatingTabHomeState {
  return "floatingWidget" in home;
}

export function isPanelWidgetRestoreState(home: TabHomeState): home is PanelTabHomeState {
  return !isFloatingWidgetRestoreState(home);
}

export function updateTabState(state: NineZoneState, id: string, fields: Partial<Omit<TabState, "id">>): NineZoneState {
  getTab(state, id);
  return produce(state, ({ tabs }) => void Object.assign(tabs[id] ?? {}, fields));
}

/** Records where a tab goes when it is opened again. */
export function updateSavedTabState(
  state: NineZoneState,
  id: string,
  update: (savedTab: Draft<SavedTabState>) => void,
): NineZoneState {
  return produce(state, ({ savedTabs }) => {
    const savedTab = savedTabs.byId[id] ?? { id };
    savedTabs.byId[id] = savedTab;
    // The id moves to the end and stays unique: after an update of "a", ["a", "b", "c"] becomes
    // ["b", "c", "a"].
    savedTabs.allIds = [...savedTabs.allIds.filter((other) => other !== id), id];
    update(savedTab);
  });
}

/** Removes a widget. Its tabs stay, in no place. */
export function removeWidget(state: NineZoneState, id: string): NineZoneState {
  const location = getWidgetLocation(state, id);
  if (!location) throw new LayoutError("Widget not found");
  if (isFloatingWidgetLocation(location)) return removeFloatingWidget(state, id);
  if (isPopoutWidgetLocation(location)) return removePopoutWidget(state, id);
  return removePanelWidget(state, id, location);
}

export function insertTabToWidget(
  state: NineZoneState,
  tabId: string,
  widgetId: string,
  tabIndex: number,
): NineZoneState {
  const { tabs } = getWidget(state, widgetId);
  checkIsFree(state, tabId);
  if (state.popoutWidgets.byId[widgetId])
    throw new LayoutError("Popout widget should contain one tab only", () => ({ tabs: [...tabs, tabId] }));
  // The active tab stays as it was; a caller that wants the new one in front sets it afterwards.
  return produce(state, (draft) => {
    draft.widgets[widgetId]?.tabs.splice(tabIndex, 0, tabId);
    undockToolSettings(draft, tabId);
  });
}

/** Puts a tab behind the others of a widget. */
export function addTabToWidget(state: NineZoneState, tabId: string, widgetId: string): NineZoneState {
  return insertTabToWidget(state, tabId, widgetId, getWidget(state, widgetId).tabs.length);
}

export function removeTabFromWidget(state: NineZoneState, tabId: string): NineZoneState {
  const location = getTabLocation(state, tabId);
  if (!location) return state;
  const { id, tabs, activeTabId } = getWidget(state, location.widgetId);
  const rest = tabs.filter((other) => other !== tabId);
  // A widget has at least one tab, so it goes together with its last one.
  if (rest.length === 0) return removeWidget(state, id);
  // The first remaining tab takes over from an active one: without "b", the tabs "a", "b", "c"
  // become "a", "c" with "a" active. Going through `setWidgetActiveTabId` also records the size of
  // a floating widget on that tab.
  const withActiveTab = activeTabId === tabId ? setWidgetActiveTabId(state, id, rest[0]) : state;
  return updateWidgetState(withActiveTab, id, { tabs: rest });
}

/** Removes a tab from the layout. What is known of its place stays for when it is added again. */
export function removeTab(state: NineZoneState, tabId: string): NineZoneState {
  if (!state.tabs[tabId]) throw new LayoutError("Tab does not exist");
  return produce(removeTabFromWidget(state, tabId), (draft) => {
    delete draft.tabs[tabId];
    if (draft.toolSettings?.tabId === tabId) delete draft.toolSettings;
  });
}

/** Puts a tab that is in no widget back where it was. */
export function addRemovedTab(state: NineZoneState, tabId: string): NineZoneState {
  getTab(state, tabId);
  const home = state.savedTabs.byId[tabId]?.home ?? defaultHomeState;
  // The recorded index counts hidden tabs too, so it is converted before the insertion.
  if (state.widgets[home.widgetId]) return insertTabAtHome(state, tabId, home.widgetId, home.tabIndex);
  if (isFloatingWidgetRestoreState(home)) {
    const bounds = containInArea(state, home.floatingWidget.bounds);
    // The widget gets its old id again, so other hidden tabs with the same home find it by that
    // id.
    return addFloatingWidget(state, home.widgetId, [tabId], { ...home.floatingWidget, bounds });
  }
  const { widgets, maxWidgetCount } = state.panels[home.side];
  if (widgets.length >= maxWidgetCount) {
    // A full panel takes no further section, so the tab joins an existing one. With a limit of 2,
    // a recorded index of 3 leads to section 1.
    const widgetId = widgets[Math.min(maxWidgetCount - 1, home.widgetIndex)];
    return insertTabToWidget(state, tabId, widgetId, home.tabIndex);
  }
  // The section gets a new id, but hidden tabs that were in the old one can still match it by side
  // and index.
  return insertPanelWidget(state, home.side, Guid.createValue(), [tabId], home.widgetIndex);
}

export function setWidgetActiveTabId(state: NineZoneState, widgetId: string, tabId: string): NineZoneState {
  if (!getWidget(state, widgetId).tabs.includes(tabId)) throw new LayoutError("Tab is not in a widget");
  const updated = updateWidgetState(state, widgetId, { activeTabId: tabId });
  const floatingWidget = state.floatingWidgets.byId[widgetId];
  if (!floatingWidget) return updated;
  const { left, top, right, bottom } = floatingWidget.bounds;
  // The tab that becomes active takes on the current size of its floating widget: bounds from 100
  // to 500 across and 50 to 350 down give 400 by 300.
  return updateTabState(updated, tabId, { preferredFloatingWidgetSize: { width: right - left, height: bottom - top } });
}

/**
 * Returns the tabs of a widget together with the hidden ones that go back to it, in the order in which they stand when
 * all are there.
 */
export function getAllTabsFromWidget(state: NineZoneState, widgetId: string): readonly string[] {
  const all = [...getWidget(state, widgetId).tabs];
  for (const { id, home } of listRecords(state.savedTabs.byId)) {
    if (!home || all.includes(id)) continue;
    // A home matches by widget id, or, for a panel, by the section that now stands at the recorded
    // index, whatever its id.
    const isHere =
      home.widgetId === widgetId ||
      (isPanelWidgetRestoreState(home) && state.panels[home.side].widgets[home.widgetIndex] === widgetId);
    // Each index applies to the list as built so far: with "a" and "c" shown, a hidden "b" with
    // index 1 gives "a", "b", "c". An index past the end appends.
    if (isHere) all.splice(home.tabIndex, 0, id);
  }
  return all;
}

/** Inserts a tab at its place among all that belong to the widget, of which some may be hidden. */
function insertTabAtHome(state: NineZoneState, tabId: string, widgetId: string, tabIndex: number): NineZoneState {
  const all = getAllTabsFromWidget(state, widgetId);
  const place = all.indexOf(tabId);
  const { tabs } = getWidget(state, widgetId);
  // Counts the shown tabs ahead of the place. If all are "a", "b", "c", "d" and only "a" and "d"
  // are shown, "c" has "a" and "b" before it, of which one is shown, so it goes in at 1. A tab
  // without a saved home isn't in the list and uses `tabIndex` as it is.
  const index = place < 0 ? tabIndex : all.slice(0, place).filter((other) => tabs.includes(other)).length;
  return insertTabToWidget(state, tabId, widgetId, index);
}
