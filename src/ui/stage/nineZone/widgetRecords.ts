import { type Draft, produce } from "immer";
import { LayoutError } from "./LayoutError.ts";
import { getTab, getTabLocation, getWidget } from "./locations.ts";
import type { NineZoneState, WidgetRecord } from "./NineZoneState.ts";

export function createWidgetState(
  id: string,
  tabs: readonly string[],
  args: Partial<Omit<WidgetRecord, "id" | "tabs">> = {},
): WidgetRecord {
  if (tabs.length === 0) throw new LayoutError("Widget without tabs", () => ({ id }));
  return { id, tabs, activeTabId: tabs[0], minimized: false, ...args };
}

/** Adds the record of a widget, which lies nowhere yet: the caller places it. */
export function addWidgetState(
  state: NineZoneState,
  id: string,
  tabIds: readonly string[],
  widgetArgs?: Partial<WidgetRecord>,
): NineZoneState {
  if (state.widgets[id]) throw new LayoutError("Widget already exists");
  const widget = createWidgetState(id, tabIds, widgetArgs);
  for (const tabId of widget.tabs) checkIsFree(state, tabId);
  return produce(state, (draft) => {
    draft.widgets[id] = { ...widget, tabs: [...widget.tabs] };
    for (const tabId of widget.tabs) undockToolSettings(draft, tabId);
  });
}

/** Tool settings whose tab comes into a widget are docked no more. */
export function undockToolSettings(draft: Draft<NineZoneState>, tabId: string): void {
  if (draft.toolSettings?.tabId === tabId) draft.toolSettings = { tabId, type: "widget" };
}

export function updateWidgetState(
  state: NineZoneState,
  id: string,
  fields: Partial<Omit<WidgetRecord, "id">>,
): NineZoneState {
  getWidget(state, id);
  return produce(state, ({ widgets }) => void Object.assign(widgets[id] ?? {}, fields));
}

/** Refuses a tab that doesn't exist or is in a widget already. */
export function checkIsFree(state: NineZoneState, tabId: string): void {
  getTab(state, tabId);
  const location = getTabLocation(state, tabId);
  if (location) throw new LayoutError("Tab is already in a widget", () => ({ tabId, widgetId: location.widgetId }));
}
