import { useLayout } from "#ui/layout/LayoutContext.ts";
import type { NineZoneState, PanelSide } from "#ui/stage/nineZone/NineZoneState.ts";
import type { DragItem } from "./DragManager.ts";
import { useDraggedItem } from "./useDrag.ts";

/** Returns the widget that goes with what is dragged: it itself, or the one whose only tab is dragged. */
export function useDraggedWidgetId(): string | undefined {
  const item = useDraggedItem();
  return useLayout((state) => getDraggedWidgetId(state, item));
}

function getDraggedWidgetId({ widgets }: NineZoneState, item: DragItem | undefined): string | undefined {
  if (item?.type === "widget") return item.id;
  if (item?.type !== "tab") return undefined;
  const only = Object.values(widgets).find((widget) => widget?.tabs.length === 1 && widget.tabs[0] === item.id);
  return only?.id;
}

/** Whether tabs are dragged that a panel takes; `undefined` means widgets that float. */
export function useAllowedTarget(side: PanelSide | undefined): boolean {
  const item = useDraggedItem();
  return useLayout((state) => {
    if (item?.type !== "tab" && item?.type !== "widget") return false;
    return side === undefined || isAllowedSideTarget(state, item.type === "widget" ? item.id : undefined, side);
  });
}

/** Whether all the tabs that are dragged may go to a panel: the tab of the layout, or else those of a widget. */
export function isAllowedSideTarget(
  { draggedTab, tabs, widgets }: NineZoneState,
  draggedWidgetId: string | undefined,
  side: PanelSide,
): boolean {
  const ids = draggedTab ? [draggedTab.tabId] : (widgets[draggedWidgetId ?? ""]?.tabs ?? []);
  return ids.every((id) => tabs[id]?.allowedPanelTargets?.includes(side) ?? true);
}
