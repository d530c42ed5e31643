/*
 * Works out which buttons a widget offers, from the layout, the preview features and the place of
 * the widget. The main hook gathers its facts from the context around it, notes a yes or no for
 * each action, and keeps the ids that got a yes. The smaller hooks below supply some of those
 * facts and can also be used alone. All of them are React hooks, so they must run in the same
 * order on each render.
 */
import { useMemo } from "react";
import { useLayout, usePanelSide, useWidgetId, useWidgetRecord } from "#ui/layout/LayoutContext.ts";
import { useMaximizedWidgetStore } from "#ui/layout/maximizedWidget.ts";
import { usePreviewFeatures } from "#ui/layout/previewFeatures.ts";
import { getTabLocation } from "#ui/stage/nineZone/locations.ts";
import type { TabState } from "#ui/stage/nineZone/NineZoneState.ts";
import { isHorizontalPanelSide } from "#ui/stage/nineZone/panels.ts";

/** What can be done with a widget, in the order in which it is offered. */
const widgetActionIds = [
  "addWidget",
  "closeWidget",
  "popout",
  "float",
  "moveTo",
  "maximize",
  "sendBack",
  "dock",
  "horizontalAlign",
  "pin",
] as const;
export type WidgetActionId = (typeof widgetActionIds)[number];

/** Returns the actions that apply to the widget around. */
export function useWidgetActions(): readonly WidgetActionId[] {
  const features = usePreviewFeatures();
  const id = useWidgetId();
  const side = usePanelSide();
  const widget = useWidgetRecord();
  const tab = useLayout(({ tabs }) => tabs[widget?.activeTabId ?? ""]);
  const isToolSettings = useLayout(({ toolSettings }) => widget?.tabs.includes(toolSettings?.tabId ?? "") === true);
  const isFloating = useLayout(({ floatingWidgets }) => floatingWidgets.byId[id] !== undefined);
  const isMain = useMainPanelWidgetId() === id;
  const isMaximized = useMaximizedWidgetStore((state) => state.id === id);
  const numHidden = useUserControlledHiddenTabs().length;
  // Only an empty list of targets forbids docking. Without a list the comparison is `undefined !==
  // 0`, so the tab may dock.
  const canDock = tab?.allowedPanelTargets?.length !== 0;
  const { controlWidgetVisibility: control } = features;
  // The feature is either `true`, for all tabs, or a list of tab ids. Anything else leaves the
  // widget without its close button.
  const isControlled = control === true || (Array.isArray(control) && control.includes(tab?.id));
  const isShown: Readonly<Record<WidgetActionId, boolean>> = {
    addWidget: side !== undefined && numHidden > 0,
    closeWidget: isControlled && !isToolSettings,
    popout: tab?.canPopout !== false && !isToolSettings,
    float: side !== undefined && tab?.canFloat !== false,
    moveTo: side !== undefined && canDock,
    maximize: useMaximizeToggle(),
    sendBack: isFloating && canDock && !isToolSettings,
    dock: isToolSettings,
    horizontalAlign:
      features.horizontalPanelAlignment === true &&
      side !== undefined &&
      isHorizontalPanelSide(side) &&
      isMain &&
      !isMaximized,
    pin: side !== undefined && isMain,
  };
  // Filtering the fixed list, not the keys of `isShown`, is what keeps the order.
  return widgetActionIds.filter((actionId) => isShown[actionId]);
}

/**
 * A widget without a panel side counts as floating here, and each kind has its own feature, off by
 * default.
 */
export function useMaximizeToggle(): boolean {
  const { enableMaximizedFloatingWidget = false, enableMaximizedPanelWidget = false } = usePreviewFeatures();
  return usePanelSide() ? enableMaximizedPanelWidget : enableMaximizedFloatingWidget;
}

/** Returns the id of the widget around if its buttons act on its whole panel. */
export function useMainPanelWidgetId(): string | undefined {
  const id = useWidgetId();
  const side = usePanelSide();
  const mainId = useLayout(({ panels }) => {
    if (!side) return undefined;
    const { widgets } = panels[side];
    // The last widget of a horizontal panel is its main one, and the first of the others: of
    // `["a", "b"]` that is "b" in a horizontal panel and "a" in a vertical one. An empty panel
    // gives `undefined`, which matches no widget.
    return isHorizontalPanelSide(side) ? widgets.at(-1) : widgets[0];
  });
  return mainId === id ? id : undefined;
}

/** Returns the hidden tabs that people may bring back. */
export function useUserControlledHiddenTabs(): readonly TabState[] {
  const { controlWidgetVisibility: control = false } = usePreviewFeatures();
  const tabs = useLayout((state) => state.tabs);
  // As a text, so that other changes of the layout draw nothing again.
  const ids = useLayout((state) => {
    if (control === false) return "";
    const hidden = Object.keys(state.tabs).filter(
      (id) =>
        id !== state.toolSettings?.tabId &&
        (control === true || control.includes(id)) &&
        getTabLocation(state, id) === undefined,
    );
    // A list with nothing in it becomes "[]", while a feature that is off gives "" above. The
    // parsing below turns both into an empty list.
    return JSON.stringify(hidden);
  });
  return useMemo(() => {
    const hidden: readonly string[] = ids === "" ? [] : JSON.parse(ids);
    // An id without a record adds nothing, so callers get no gaps in the list.
    return hidden.flatMap((id) => tabs[id] ?? []);
  }, [ids, tabs]);
}
