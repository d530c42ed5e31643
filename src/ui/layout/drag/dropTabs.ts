import { Guid } from "#core/ids/Guid.ts";
import type { Point } from "#ui/kit/foundation/Rectangle.ts";
import type { LayoutContextValue } from "#ui/layout/LayoutContext.ts";
import type { DropTarget } from "#ui/stage/nineZone/LayoutAction.ts";
import type { DragInfo, DragItem, DragResult } from "./DragManager.ts";

/** Where the pointer holds a widget that begins to float, in pixels from its corner. */
const hold = { x: 40, y: 16 };

/**
 * Moves the tabs that were dragged. Outside of all targets they float, and outside of the window a tab gets one of its own.
 * Floating widgets stay where they were moved to: `FloatingWidget` does that.
 */
export function dropTabs(
  { layout, dispatch, measure }: Pick<LayoutContextValue, "layout" | "dispatch" | "measure">,
  item: DragItem,
  { pointerPosition }: DragInfo,
  { target, isCancelled }: DragResult,
): void {
  if (item.type !== "tab" && item.type !== "widget") return;
  const { tabs, widgets, floatingWidgets } = layout.getState();
  const tab = tabs[(item.type === "tab" ? item.id : widgets[item.id]?.activeTabId) ?? ""];
  const end = () => item.type === "tab" && dispatch({ type: "WIDGET_TAB_DRAG_END" });
  const move = (to: DropTarget) =>
    dispatch({ type: item.type === "tab" ? "WIDGET_TAB_MOVE" : "WIDGET_MOVE", id: item.id, target: to });
  if (isCancelled || !tab) end();
  else if (target) move(target);
  else if (floatingWidgets.byId[item.id]) return;
  else if (!isInWindow(pointerPosition) && tab.canPopout !== false) {
    end();
    dispatch({ type: "WIDGET_TAB_POPOUT", id: tab.id, position: toScreen(pointerPosition) });
  } else if (tab.canFloat !== false) {
    const { left, top } = measure();
    const position = { x: pointerPosition.x - left - hold.x, y: pointerPosition.y - top - hold.y };
    move({ type: "floating", newWidgetId: Guid.createValue(), position });
  } else end();
}

function isInWindow({ x, y }: Point): boolean {
  return x >= 0 && y >= 0 && x <= innerWidth && y <= innerHeight;
}

/** The title bar of the window is above its content. */
function toScreen({ x, y }: Point) {
  return { x: screenX + x - hold.x, y: screenY + (outerHeight - innerHeight) + y - hold.y };
}
