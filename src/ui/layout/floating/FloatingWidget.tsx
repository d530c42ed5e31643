import { type CSSProperties, type RefObject, useLayoutEffect, useRef, useSyncExternalStore } from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { Rectangle } from "#ui/kit/foundation/Rectangle.ts";
import type { DragInfo } from "#ui/layout/drag/DragManager.ts";
import { useDraggedItem, useDragItem } from "#ui/layout/drag/useDrag.ts";
import { useLayout, useLayoutContext, useLayoutDispatch } from "#ui/layout/LayoutContext.ts";
import { useMaximizedWidgetStore } from "#ui/layout/maximizedWidget.ts";
import { Widget } from "#ui/layout/widgets/Widget.tsx";
import { UiShowHideManager } from "#ui/stage/visibility/UiShowHideManager.ts";
import { getDrawnBounds } from "./getDrawnBounds.ts";
import { ResizeHandles } from "./ResizeHandles.tsx";

const subscribe = (onChange: () => void) => UiShowHideManager.onUiVisibilityChanged.addListener(onChange);

/** The widgets that lie over the content. */
export function FloatingWidgets() {
  const isUiHidden = useSyncExternalStore(subscribe, () => !UiShowHideManager.isUiVisible);
  const ids = useLayout(({ floatingWidgets }) => floatingWidgets.allIds);
  // Elements keep their order while one comes to the front: moving them in the page would cost the focus.
  return ids
    .toSorted()
    .map((id) => <FloatingWidget key={id} id={id} zIndex={ids.indexOf(id)} isUiHidden={isUiHidden} />);
}

interface FloatingWidgetProps {
  readonly id: string;
  readonly zIndex: number;
  /** Whether the rest of the user interface is hidden, and widgets with it that want so. */
  readonly isUiHidden: boolean;
}

function FloatingWidget({ id, zIndex, isUiHidden }: FloatingWidgetProps) {
  const element = useRef<HTMLElement>(null);
  const isResizable = useLayout(({ floatingWidgets }) => floatingWidgets.byId[id]?.resizable === true);
  const isMinimized = useLayout(({ widgets }) => widgets[id]?.minimized === true);
  const isToolSettings = useLayout(
    ({ toolSettings, widgets }) => toolSettings !== undefined && widgets[id]?.activeTabId === toolSettings.tabId,
  );
  const canHide = useLayout(
    ({ tabs, widgets }) => widgets[id]?.tabs.some((tabId) => tabs[tabId]?.hideWithUiWhenFloating) === true,
  );
  const isMaximized = useMaximizedWidgetStore((state) => state.id === id);
  const item = useDraggedItem();
  const style = useFloatingWidgetStyle(id);
  useBringToFront(element, id);
  useMoving(element, id);
  const mark = (isSet: boolean) => isSet || undefined;
  return (
    <Widget
      widgetId={id}
      ref={element}
      className={joinClasses("nz-widget-floatingWidget", isMaximized && "nz-maximized")}
      style={{ ...style, zIndex }}
      data-_ulvar-dragged={mark(item?.type === "widget" && item.id === id)}
      data-_ulvar-hidden={mark(isUiHidden && canHide)}
      data-_ulvar-minimized={mark(isMinimized)}
      data-_ulvar-tool-settings={mark(isToolSettings)}
      data-nz-region
    >
      {isResizable && !isMinimized && !isMaximized && <ResizeHandles id={id} widget={element} />}
    </Widget>
  );
}

function useFloatingWidgetStyle(id: string): CSSProperties {
  const bounds = useLayout(({ floatingWidgets }) => floatingWidgets.byId[id]?.bounds);
  const isAutoSized = useLayout(
    ({ floatingWidgets, widgets }) => widgets[id]?.tabs.length === 1 && !floatingWidgets.byId[id]?.userSized,
  );
  const isMinimized = useLayout(({ widgets }) => widgets[id]?.minimized === true);
  const isMaximized = useMaximizedWidgetStore((state) => state.id === id);
  if (isMaximized || !bounds) return {};
  const { left, top, right, bottom } = bounds;
  return {
    translate: getTranslation(left, top),
    height: isMinimized || isAutoSized ? undefined : bottom - top,
    width: isAutoSized ? undefined : right - left,
    maxHeight: isAutoSized ? "60%" : undefined,
    maxWidth: isAutoSized ? "60%" : undefined,
  };
}

/** Keeps a widget within the layout's area, which may have become smaller: percentages are of the widget itself. */
function getTranslation(left: number, top: number): string {
  return `max(0px, min(${left}px, 100cqw - 100%)) max(0px, min(${top}px, 100cqh - 100%))`;
}

/** Moves a floating widget with the pointer. The layout has its new place when it is let go. */
function useMoving(element: RefObject<HTMLElement | null>, id: string): void {
  const { dispatch, measure, dragManager } = useLayoutContext();
  const start = useRef(new Rectangle());
  useLayoutEffect(() => {
    // The pointer holds tool settings that have just begun to float.
    if (dragManager.draggedItem?.item.id === id) start.current = getDrawnBounds(element.current, measure());
  }, [dragManager, element, measure, id]);
  const getMoved = ({ pointerPosition, initialPointerPosition }: DragInfo) =>
    start.current.offset({
      x: pointerPosition.x - initialPointerPosition.x,
      y: pointerPosition.y - initialPointerPosition.y,
    });
  useDragItem(
    { type: "widget", id },
    {
      onDragStart: () => {
        start.current = getDrawnBounds(element.current, measure());
      },
      onDrag: (info) => {
        const { left, top } = getMoved(info);
        element.current?.style.setProperty("translate", getTranslation(left, top));
      },
      onDragEnd: (info, { target, isCancelled }) => {
        const { left, top } = start.current;
        element.current?.style.setProperty("translate", getTranslation(left, top));
        if (!isCancelled && !target) dispatch({ type: "FLOATING_WIDGET_SET_BOUNDS", id, bounds: getMoved(info) });
      },
    },
  );
}

/** Puts a floating widget over the others when people press it. What its tabs show isn't below it for React. */
function useBringToFront(element: RefObject<HTMLElement | null>, id: string): void {
  const dispatch = useLayoutDispatch();
  useLayoutEffect(() => {
    const { current } = element;
    const bring = () => dispatch({ type: "FLOATING_WIDGET_BRING_TO_FRONT", id });
    current?.addEventListener("pointerdown", bring, true);
    return () => current?.removeEventListener("pointerdown", bring, true);
  }, [element, dispatch, id]);
}
