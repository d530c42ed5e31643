/*
 * Checks the rules that tie the lists of a layout together and returns the first one broken, as
 * text. It only reads.
 */
import { listRecords } from "./locations.ts";
import { type NineZoneState, panelSides } from "./NineZoneState.ts";

/** Says what is wrong with a layout; `undefined` when every widget and tab has exactly one place. */
export function findLayoutFault(state: NineZoneState): string | undefined {
  const { panels, floatingWidgets, popoutWidgets, widgets, tabs, toolSettings } = state;
  const places = [
    ...panelSides.flatMap((side) => panels[side].widgets),
    ...floatingWidgets.allIds,
    ...popoutWidgets.allIds,
  ];
  // Tabs that no widget holds are not looked for, because a hidden tab is in none.
  const held = listRecords(widgets).flatMap((widget) => widget.tabs);
  // Sorted lists show both faults at once: for widgets a and b, the places "a,a,b" or "a" differ
  // from "a,b".
  if (places.toSorted().join() !== Object.keys(widgets).toSorted().join()) return "a widget has no place or several";
  for (const { byId, allIds } of [floatingWidgets, popoutWidgets])
    if (Object.keys(byId).toSorted().join() !== allIds.toSorted().join()) return "a list lacks a widget";
  if (new Set(held).size < held.length) return "a tab is in two widgets";
  if (held.some((id) => !tabs[id])) return "a widget holds an unknown tab";
  // A widget without tabs fails here too, since its list can't include an active one.
  if (listRecords(widgets).some((widget) => !widget.tabs.includes(widget.activeTabId))) return "no active tab";
  if (popoutWidgets.allIds.some((id) => widgets[id]?.tabs.length !== 1)) return "a window has several tabs";
  if (panelSides.some((side) => panels[side].widgets.length > panels[side].maxWidgetCount))
    return "a panel is too full";
  if (toolSettings && !tabs[toolSettings.tabId]) return "the tool settings have no tab";
  if (toolSettings?.type === "docked" && held.includes(toolSettings.tabId)) return "docked settings are in a widget";
  return undefined;
}
