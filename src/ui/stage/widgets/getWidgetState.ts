/*
 * Reduces the place of a tab in a layout to a single state. The checks go from special cases to
 * general ones, and the first that applies wins.
 */
import { getTabLocation, getWidget, isFloatingTabLocation, isPanelTabLocation } from "#ui/stage/nineZone/locations.ts";
import type { NineZoneState } from "#ui/stage/nineZone/NineZoneState.ts";
import { WidgetState } from "#ui/stage/WidgetState.ts";

/** Returns what people see of a widget in a layout. */
export function getWidgetState(widgetId: string, state: NineZoneState): WidgetState {
  if (state.tabs[widgetId]?.unloaded) return WidgetState.Unloaded;
  if (state.draggedTab?.tabId === widgetId) return WidgetState.Closed;
  const { toolSettings } = state;
  if (toolSettings?.tabId === widgetId && toolSettings.type === "docked")
    return toolSettings.hidden ? WidgetState.Hidden : WidgetState.Open;
  const location = getTabLocation(state, widgetId);
  if (!location) return WidgetState.Hidden;
  // Even a minimized floating widget, or a tab behind another one, counts as Floating.
  if (isFloatingTabLocation(location)) return WidgetState.Floating;
  if (isPanelTabLocation(location)) {
    const panel = state.panels[location.side];
    // A size that is missing or 0 hides the tab just as collapsing does.
    if (panel.collapsed || !panel.size) return WidgetState.Closed;
  }
  const { minimized, activeTabId } = getWidget(state, location.widgetId);
  return minimized || activeTabId !== widgetId ? WidgetState.Closed : WidgetState.Open;
}
