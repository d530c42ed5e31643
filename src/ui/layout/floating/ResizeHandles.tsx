/*
 * Resizes a floating widget by its edges and corners. A press on a handle starts the drag through
 * `useDragHandle`, and the callbacks of `useDragItem` measure the widget, preview its size in
 * inline styles and finally dispatch the new bounds. Each size is computed from the bounds at the
 * start and the whole way of the pointer since, so the result doesn't depend on the moves in
 * between.
 */
import { type RefObject, useRef } from "react";
import { Rectangle, type RectangleProps } from "#ui/kit/foundation/Rectangle.ts";
import type { DragInfo, ResizeHandle } from "#ui/layout/drag/DragManager.ts";
import { useDragHandle, useDragItem } from "#ui/layout/drag/useDrag.ts";
import { useLayoutContext } from "#ui/layout/LayoutContext.ts";
import { getDrawnBounds } from "./getDrawnBounds.ts";

/** Which edges each handle moves. */
const movedEdges: Readonly<Record<ResizeHandle, readonly (keyof RectangleProps)[]>> = {
  left: ["left"],
  top: ["top"],
  right: ["right"],
  bottom: ["bottom"],
  topLeft: ["left", "top"],
  topRight: ["right", "top"],
  bottomLeft: ["left", "bottom"],
  bottomRight: ["right", "bottom"],
};

/** How small a floating panel can be, in pixels. */
const minSize = { width: 160, height: 80 };

export interface ResizeHandlesProps {
  readonly id: string;
  readonly widget: RefObject<HTMLElement | null>;
}

/** The edges and corners by which a floating widget gets another size. */
export function ResizeHandles(props: ResizeHandlesProps) {
  return Object.keys(movedEdges).map((handle) => <Handle key={handle} {...props} handle={handle as ResizeHandle} />);
}

function Handle({ id, widget, handle }: ResizeHandlesProps & { readonly handle: ResizeHandle }) {
  const { dispatch, measure } = useLayoutContext();
  // `widgetId` is needed because other floating widgets have handles with the same ids, and
  // `useDragItem` would otherwise call back for theirs too.
  const item = { type: "resizeHandle", id: handle, widgetId: id } as const;
  const before = useRef({ bounds: new Rectangle(), style: "" });
  const getResized = ({ pointerPosition: { x, y }, initialPointerPosition: start }: DragInfo) =>
    resize(before.current.bounds, getResizeBy(handle, { x: x - start.x, y: y - start.y }));
  useDragItem(item, {
    onDragStart: () => {
      // Has to be read before the first preview, as the end of the drag restores exactly this
      // text.
      const style = widget.current?.style.cssText ?? "";
      before.current = { bounds: getDrawnBounds(widget.current, measure()), style };
    },
    onDrag: (info) => {
      const resized = getResized(info);
      const { width, height } = resized.getSize();
      widget.current?.style.setProperty("translate", `${resized.left}px ${resized.top}px`);
      // An auto-sized widget is limited to 60% in both directions, which would hold the preview
      // back.
      widget.current?.style.setProperty("max-width", "none");
      widget.current?.style.setProperty("max-height", "none");
      widget.current?.style.setProperty("width", `${width}px`);
      widget.current?.style.setProperty("height", `${height}px`);
    },
    onDragEnd: (info, { isCancelled }) => {
      // React changes only what it has set itself.
      if (widget.current) widget.current.style.cssText = before.current.style;
      if (isCancelled) return;
      dispatch({ type: "FLOATING_WIDGET_SET_BOUNDS", id, bounds: getResized(info) });
      // Without this mark a widget with a single tab would stay auto-sized and ignore the width
      // and height of its bounds.
      dispatch({ type: "FLOATING_WIDGET_SET_USER_SIZED", id, userSized: true });
    },
  });
  return <div className={`nz-resize-handle nz-${handle}`} onPointerDown={useDragHandle(item)} />;
}

/** Returns how far each edge moves outwards when a handle is dragged. */
export function getResizeBy(
  handle: ResizeHandle,
  { x, y }: { readonly x: number; readonly y: number },
): RectangleProps {
  // Outwards is positive. Dragging `topLeft` by x = -10 and y = 5 gives left 10 and top -5, while
  // right and bottom stay 0.
  const offsets = { left: -x, top: -y, right: x, bottom: y };
  const still = { left: 0, top: 0, right: 0, bottom: 0 };
  return Object.assign(still, ...movedEdges[handle].map((edge) => ({ [edge]: offsets[edge] })));
}

/** An edge stops where the widget would become too small. */
function resize(bounds: Rectangle, by: RectangleProps): Rectangle {
  const { width, height } = bounds.getSize();
  // Zero or negative: how far an edge may go inwards. A width of 200 gives -40, so dragging the
  // left edge 100 pixels inwards moves it by 40 only. A widget already below the minimum gets 0
  // and can only grow.
  const spareWidth = Math.min(minSize.width - width, 0);
  const spareHeight = Math.min(minSize.height - height, 0);
  return new Rectangle(
    bounds.left - Math.max(by.left, spareWidth),
    bounds.top - Math.max(by.top, spareHeight),
    bounds.right + Math.max(by.right, spareWidth),
    bounds.bottom + Math.max(by.bottom, spareHeight),
  );
}
