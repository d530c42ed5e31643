import type { RefObject } from "react";
import { Rectangle, type RectangleProps } from "#ui/kit/foundation/Rectangle.ts";
import type { ResizeHandle } from "#ui/layout/drag/DragManager.ts";
import { useDragHandle, useDragItem } from "#ui/layout/drag/useDrag.ts";
import { useLayoutDispatch } from "#ui/layout/LayoutContext.ts";

const handles: readonly ResizeHandle[] = [
  "left",
  "top",
  "right",
  "bottom",
  "topLeft",
  "topRight",
  "bottomLeft",
  "bottomRight",
];

/** In pixels. */
const minSize = { width: 120, height: 80 };

export interface ResizeHandlesProps {
  readonly id: string;
  readonly bounds: Rectangle;
  readonly widget: RefObject<HTMLElement | null>;
}

/** The edges and corners by which a floating widget gets another size. */
export function ResizeHandles(props: ResizeHandlesProps) {
  return handles.map((handle) => <Handle key={handle} {...props} handle={handle} />);
}

function Handle({ id, bounds, widget, handle }: ResizeHandlesProps & { readonly handle: ResizeHandle }) {
  const dispatch = useLayoutDispatch();
  const item = { type: "resizeHandle", id: handle, widgetId: id } as const;
  // A widget that is as large as its content has another size than its bounds.
  const getResized = (offset: { readonly x: number; readonly y: number }) =>
    resize(bounds, handle, getResizeBy(handle, offset));
  useDragItem(item, {
    onDragStart: () => {
      const { width = 0, height = 0 } = widget.current?.getBoundingClientRect() ?? {};
      const { left, top } = bounds;
      const drawn = { left, top, right: left + width, bottom: top + height };
      dispatch({ type: "FLOATING_WIDGET_SET_BOUNDS", id, bounds: drawn });
      dispatch({ type: "FLOATING_WIDGET_SET_USER_SIZED", id, userSized: true });
    },
    onDrag: ({ pointerPosition: { x, y }, initialPointerPosition: start }) => {
      const next = getResized({ x: x - start.x, y: y - start.y });
      const { width, height } = next.getSize();
      Object.assign(widget.current?.style ?? {}, {
        translate: `${next.left}px ${next.top}px`,
        width: `${width}px`,
        height: `${height}px`,
      });
    },
    onDragEnd: ({ pointerPosition: { x, y }, initialPointerPosition: start }, { isCancelled }) => {
      const next = getResized(isCancelled ? { x: 0, y: 0 } : { x: x - start.x, y: y - start.y });
      const { left, top, right, bottom } = next;
      const { width, height } = next.getSize();
      Object.assign(widget.current?.style ?? {}, {
        translate: `${left}px ${top}px`,
        width: `${width}px`,
        height: `${height}px`,
      });
      dispatch({ type: "FLOATING_WIDGET_SET_BOUNDS", id, bounds: { left, top, right, bottom } });
    },
  });
  return <div className={`nz-resize-handle nz-${handle}`} onPointerDown={useDragHandle(item)} />;
}

/** Returns how far each edge moves outwards when a handle is dragged. */
export function getResizeBy(
  handle: ResizeHandle,
  { x, y }: { readonly x: number; readonly y: number },
): RectangleProps {
  const name = handle.toLowerCase();
  return {
    left: name.includes("left") ? -x : 0,
    top: name.includes("top") ? -y : 0,
    right: name.includes("right") ? x : 0,
    bottom: name.includes("bottom") ? y : 0,
  };
}

function resize(bounds: Rectangle, handle: ResizeHandle, by: RectangleProps): Rectangle {
  const name = handle.toLowerCase();
  const right = Math.max(bounds.right + by.right, name.includes("right") ? bounds.left + minSize.width : bounds.right);
  const bottom = Math.max(
    bounds.bottom + by.bottom,
    name.includes("bottom") ? bounds.top + minSize.height : bounds.bottom,
  );
  const left = Math.min(bounds.left - by.left, bounds.right - minSize.width);
  const top = Math.min(bounds.top - by.top, bounds.bottom - minSize.height);
  return new Rectangle(
    name.includes("left") ? left : bounds.left,
    name.includes("top") ? top : bounds.top,
    right,
    bottom,
  );
}
