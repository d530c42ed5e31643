import { type CSSProperties, type RefObject, useLayoutEffect, useRef, useSyncExternalStore } from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { Rectangle } from "#ui/kit/foundation/Rectangle.ts";
import { useDraggedItem, useDragItem } from "#ui/layout/drag/useDrag.ts";
import { useLayout, useLayoutDispatch } from "#ui/layout/LayoutContext.ts";
import { useMaximizedWidgetStore } from "#ui/layout/maximizedWidget.ts";
import { Widget } from "#ui/layout/widgets/Widget.tsx";
import { containInArea } from "#ui/stage/nineZone/floatingWidgets.ts";
import { UiShowHideManager } from "#ui/stage/visibility/UiShowHideManager.ts";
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
  const dispatch = useLayoutDispatch();
  const bounds = useFloatingBounds(id);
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
  const style = useFloatingWidgetStyle(id, bounds);
  useBringToFront(element, id);
  useDragItem(
    { type: "widget", id },
    {
      onDrag: ({ pointerPosition: { x, y }, initialPointerPosition: start }) => {
        const { left, top } = bounds.offset({ x: x - start.x, y: y - start.y });
        element.current?.style.setProperty("translate", `${left}px ${top}px`);
      },
      onDragEnd: ({ pointerPosition: { x, y }, initialPointerPosition: start }, { target, isCancelled }) => {
        element.current?.style.setProperty("translate", `${bounds.left}px ${bounds.top}px`);
        if (isCancelled || target) return;
        const moved = bounds.offset({ x: x - start.x, y: y - start.y });
        dispatch({ type: "FLOATING_WIDGET_SET_BOUNDS", id, bounds: moved });
      },
    },
  );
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
      {isResizable && !isMinimized && !isMaximized && <ResizeHandles id={id} bounds={bounds} widget={element} />}
    </Widget>
  );
}

/** Returns where a floating widget is drawn: within the layout's area, also when that has become smaller. */
function useFloatingBounds(id: string): Rectangle {
  const left = useLayout((state) => getBounds(state, id).left);
  const top = useLayout((state) => getBounds(state, id).top);
  const right = useLayout((state) => getBounds(state, id).right);
  const bottom = useLayout((state) => getBounds(state, id).bottom);
  return new Rectangle(left, top, right, bottom);
}

function getBounds(state: Parameters<typeof containInArea>[0], id: string) {
  return containInArea(state, state.floatingWidgets.byId[id]?.bounds ?? new Rectangle());
}

function useFloatingWidgetStyle(id: string, bounds: Rectangle): CSSProperties {
  const isAutoSized = useLayout(
    ({ floatingWidgets, widgets }) => widgets[id]?.tabs.length === 1 && !floatingWidgets.byId[id]?.userSized,
  );
  const isMinimized = useLayout(({ widgets }) => widgets[id]?.minimized === true);
  const isMaximized = useMaximizedWidgetStore((state) => state.id === id);
  if (isMaximized) return {};
  const { width, height } = bounds.getSize();
  return {
    translate: `${bounds.left}px ${bounds.top}px`,
    height: isMinimized || isAutoSized ? undefined : height,
    width: isAutoSized ? undefined : width,
    maxHeight: isAutoSized ? "60%" : undefined,
    maxWidth: isAutoSized ? "60%" : undefined,
  };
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
