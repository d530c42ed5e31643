import { type PointerEvent, useRef } from "react";
import { useRovingFocus } from "#ui/kit/foundation/useRovingFocus.ts";
import { OverflowContainer } from "#ui/kit/frame/OverflowContainer.tsx";
import { TitleBarTarget } from "#ui/layout/drag/targets.tsx";
import { useDragHandle } from "#ui/layout/drag/useDrag.ts";
import {
  useLayout,
  useLayoutContext,
  useLayoutDispatch,
  useWidgetId,
  useWidgetRecord,
} from "#ui/layout/LayoutContext.ts";
import { TabIdContext } from "#ui/stage/widgets/TabIdContext.ts";
import { WidgetActions } from "./WidgetActions.tsx";
import { WidgetOverflow } from "./WidgetOverflow.tsx";
import { WidgetTab } from "./WidgetTab.tsx";

/** The tabs of a widget, and what can be done with it. Its free part moves the whole widget. */
export function WidgetTabBar() {
  const { widgetActions } = useLayoutContext();
  const dispatch = useLayoutDispatch();
  const widget = useWidgetRecord();
  const widgetId = useWidgetId();
  const isFloating = useLayout(({ floatingWidgets }) => floatingWidgets.byId[widgetId] !== undefined);
  const startDragging = useDragHandle({ type: "widget", id: widgetId });
  if (!widget) return null;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the menu of the widget moves it too
    <div
      className="nz-tab-bar"
      onPointerDown={(event) => isOnFreePart(event) && startDragging(event)}
      onDoubleClick={(event) => {
        if (isFloating && isOnFreePart(event))
          dispatch({ type: "WIDGET_SET_MINIMIZED", id: widgetId, minimized: !widget.minimized });
      }}
    >
      <OverflowContainer itemsCount={widget.tabs.length} className="nz-tabs">
        <TabRow tabs={widget.tabs} activeTabId={widget.activeTabId} />
      </OverflowContainer>
      <TitleBarTarget />
      {widgetActions ?? <WidgetActions />}
    </div>
  );
}

/** Not on a button, nor in a menu that one has opened. */
function isOnFreePart({ currentTarget, target }: Pick<PointerEvent, "currentTarget" | "target">): boolean {
  return target instanceof Element && currentTarget.contains(target) && !target.closest("button");
}

interface TabRowProps {
  readonly tabs: readonly string[];
  readonly activeTabId: string;
}

/** As many tabs as fit, always with the active one. A menu has the others. */
function TabRow({ tabs, activeTabId }: TabRowProps) {
  const { visibleCount, itemsCount } = OverflowContainer.useContext();
  const list = useRef<HTMLDivElement>(null);
  const moveFocus = useRovingFocus(list, { selector: '[role="tab"]' });
  const label = useLayout((state) => tabs.map((id) => state.tabs[id]?.label).join(", "));
  // The button of the menu takes the room of one.
  const numShown = visibleCount < itemsCount ? Math.max(visibleCount - 1, 1) : itemsCount;
  const activeIndex = tabs.indexOf(activeTabId);
  const shown = tabs.filter((_, index) =>
    activeIndex < numShown ? index < numShown : index < numShown - 1 || index === activeIndex,
  );
  const hidden = tabs.filter((id) => !shown.includes(id));
  return (
    <>
      <div ref={list} role="tablist" aria-label={label} className="nz-tab-list" onKeyDown={moveFocus}>
        {shown.map((id) => (
          <TabIdContext key={id} value={id}>
            <WidgetTab />
          </TabIdContext>
        ))}
      </div>
      {hidden.length > 0 && <WidgetOverflow tabs={hidden} />}
    </>
  );
}
