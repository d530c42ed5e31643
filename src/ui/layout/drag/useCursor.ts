/*
 * Puts a class for the current drag on the root element of the document, so that the cursor
 * doesn't depend on what lies under the pointer. The kind of item decides the cursor, and for
 * resize handles the edge or corner does. The effect's cleanup removes the class when the cursor
 * changes or the drag ends.
 */
import { useLayoutEffect } from "react";
import { isHorizontalPanelSide } from "#ui/stage/nineZone/panels.ts";
import type { DragItem, ResizeHandle } from "./DragManager.ts";
import { useDraggedItem } from "./useDrag.ts";

export type CursorType = "grabbing" | "ns-resize" | "ew-resize" | "nwse-resize" | "nesw-resize";

/** Shows the cursor of what is dragged on the whole page. */
export function useCursor(): void {
  const item = useDraggedItem();
  const cursor = item && getCursorType(item);
  useLayoutEffect(() => {
    if (!cursor) return;
    const { classList } = document.documentElement;
    const mark = `nz-cursor-${cursor}`;
    classList.add(mark);
    return () => classList.remove(mark);
  }, [cursor]);
}

function getCursorType(item: DragItem): CursorType {
  // The grip of a horizontal panel moves up and down.
  if (item.type === "panelGrip") return isHorizontalPanelSide(item.id) ? "ns-resize" : "ew-resize";
  return item.type === "resizeHandle" ? handleToCursorType(item.id) : "grabbing";
}

export function handleToCursorType(handle: ResizeHandle): CursorType {
  switch (handle) {
    case "top":
    case "bottom":
      return "ns-resize";
    case "left":
    case "right":
      return "ew-resize";
    case "topLeft":
    case "bottomRight":
      return "nwse-resize";
    case "topRight":
    case "bottomLeft":
      return "nesw-resize";
  }
}
