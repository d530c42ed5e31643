/*
 * Works out where a floating widget belongs when it is sent back, without moving anything. It
 * reads the home stored with the widget and tries an existing widget first, then a new section.
 */
import { LayoutError } from "./LayoutError.ts";
import type { NineZoneState, PanelSide } from "./NineZoneState.ts";
import { getWidgetPanelSectionId } from "./panels.ts";

/** Where a floating widget goes back to: an existing widget, a new section, or an empty panel. */
export type SendBackHomeState =
  | { readonly side: PanelSide; readonly widgetId: string }
  | { readonly side: PanelSide; readonly sectionIndex: number }
  | { readonly side: PanelSide };

export function getSendBackHomeState(state: NineZoneState, widgetId: string): SendBackHomeState {
  const floatingWidget = state.floatingWidgets.byId[widgetId];
  if (!floatingWidget) throw new LayoutError("Floating widget does not exist");
  const { side, widgetIndex, widgetId: homeId } = floatingWidget.home;
  const { widgets, maxWidgetCount } = state.panels[side];
  const destinationId = homeId ?? getWidgetPanelSectionId(side, widgetIndex);
  const isFull = widgets.length >= maxWidgetCount;
  // In a full panel no section can be added, so the widget at the home's index stands in for one
  // that is gone.
  const destination = state.widgets[destinationId] ?? (isFull ? state.widgets[widgets[widgetIndex]] : undefined);
  if (destination) return { side, widgetId: destination.id };
  if (widgets.length === 0) return { side };
  // The place is read from the id's ending: one that ends in "End" gives section 1, any other
  // gives 0.
  return { side, sectionIndex: destinationId.endsWith("End") ? 1 : 0 };
}
