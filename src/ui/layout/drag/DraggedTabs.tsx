/*
 * Connects the drag manager with the layout: the start of a tab drag is dispatched, and the end of
 * a drag goes to `dropTabs`. Meanwhile the label of one tab stands at the pointer. React renders
 * for a change of tab or label, while pointer moves write the `translate` style straight to the
 * element.
 */
import { useLayoutEffect, useRef } from "react";
import { useLatestRef } from "#ui/kit/foundation/lifecycleHooks.ts";
import { Point } from "#ui/kit/foundation/Rectangle.ts";
import { useLayout, useLayoutContext } from "#ui/layout/LayoutContext.ts";
import type { NineZoneState } from "#ui/stage/nineZone/NineZoneState.ts";
import { TabIdContext } from "#ui/stage/widgets/TabIdContext.ts";
import type { DragItem } from "./DragManager.ts";
import { dropTabs } from "./dropTabs.ts";
import { useDraggedItem } from "./useDrag.ts";

/** Stands beside the pointer for the tabs that it drags, and moves them when they are dropped. */
export function DraggedTabs() {
  const context = useLayoutContext();
  const { dragManager, dispatch, tabIcon } = context;
  // Lets the drop read the context as it is at that moment, without subscribing again for each new
  // context value.
  const latest = useLatestRef(context);
  useLayoutEffect(() => {
    const removers = [
      dragManager.onDragStart.addListener((item) => {
        if (item.type === "tab") dispatch({ type: "WIDGET_TAB_DRAG_START", id: item.id });
      }),
      dragManager.onDragEnd.addListener((item, info, result) => dropTabs(latest.current, item, info, result)),
    ];
    return () => {
      for (const remove of removers) remove();
    };
  }, [dragManager, dispatch, latest]);
  const item = useDraggedItem();
  const tabId = useLayout((state) => getShownTabId(state, item));
  const label = useLayout(({ tabs }) => tabs[tabId ?? ""]?.label);
  const element = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    if (tabId === undefined) return;
    const follow = ({ x, y }: Point) => element.current?.style.setProperty("translate", `${x}px ${y}px`);
    // Without this first call the label would stand untranslated until the next drag event.
    follow(dragManager.draggedItem?.info.pointerPosition ?? new Point());
    return dragManager.onDrag.addListener((_, { pointerPosition }) => follow(pointerPosition));
  }, [dragManager, tabId]);
  if (tabId === undefined) return null;
  return (
    <div ref={element} className="nz-dragged-tab" aria-hidden>
      <TabIdContext value={tabId}>{tabIcon}</TabIdContext>
      {label}
    </div>
  );
}

/** Floating widgets move themselves. */
function getShownTabId({ floatingWidgets, widgets }: NineZoneState, item: DragItem | undefined): string | undefined {
  if (item?.type === "tab") return item.id;
  // A widget that doesn't float is represented by its active tab; other items, such as resize
  // handles, show nothing.
  if (item?.type !== "widget" || floatingWidgets.byId[item.id]) return undefined;
  return widgets[item.id]?.activeTabId;
}
