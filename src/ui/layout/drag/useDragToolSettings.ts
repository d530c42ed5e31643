import { type PointerEvent, useCallback } from "react";
import { useLayoutContext } from "#ui/layout/LayoutContext.ts";
import { defaultFloatingSize, getBounds } from "#ui/stage/nineZone/floatingWidgets.ts";
import { useDragHandle } from "./useDrag.ts";

/** Where the pointer holds the tool settings once they float, in pixels from their corner. */
const hold = { x: 16, y: 16 };

/** Returns the handler by which the handle of the docked tool settings makes them a floating widget, which it then drags. */
export function useDragToolSettings(newFloatingWidgetId: string): (event: PointerEvent<HTMLElement>) => void {
  const { dispatch, measure } = useLayoutContext();
  const undock = useCallback(
    ({ x, y }: { readonly x: number; readonly y: number }) => {
      const { left, top } = measure();
      const position = { x: x - left - hold.x, y: y - top - hold.y };
      const bounds = getBounds(position, defaultFloatingSize);
      dispatch({ type: "TOOL_SETTINGS_DRAG_START", newFloatingWidgetId });
      dispatch({ type: "FLOATING_WIDGET_SET_BOUNDS", id: newFloatingWidgetId, bounds });
    },
    [dispatch, measure, newFloatingWidgetId],
  );
  return useDragHandle({ type: "widget", id: newFloatingWidgetId }, undock);
}
