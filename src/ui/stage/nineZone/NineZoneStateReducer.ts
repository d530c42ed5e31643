/*
 * Turns the current layout and one action into the next layout. The switch holds the rules that
 * need only a line or two and hands the rest to functions that take a layout and return one, so
 * steps can be nested or folded with `reduce`. Where a case has two steps, the inner one runs
 * first and the outer one sees its result, as when a tab is recorded before it is docked. Small
 * edits go through immer's `produce`, which hands back the same object if nothing in the draft has
 * changed.
 */
import { produce } from "immer";
import {
  addFloatingWidget,
  bringToFront,
  containInArea,
  defaultFloatingSize,
  getBounds,
  updateFloatingWidgetState,
} from "./floatingWidgets.ts";
import type { LayoutAction, PanelSection, TabArgs } from "./LayoutAction.ts";
import { getTab, getTabLocation, getWidget, isPopoutTabLocation } from "./locations.ts";
import { floatTab, moveTabs, popoutTab, sendFloatingWidgetBack, sendPopoutWidgetBack } from "./moveTabs.ts";
import type { NineZoneState } from "./NineZoneState.ts";
import { addPanelWidget, expandPanel, getPanelPixelSizeFromSpec, getPanelSize, updatePanelState } from "./panels.ts";
import { removeTabForNow, restoreRemovedTab } from "./removedTabs.ts";
import { closeTab, hideTab, openWidgetTab, showWidgetTab, sortIndexes } from "./showTabs.ts";
import { addTabToWidget, removeTabFromWidget, updateTabState } from "./tabs.ts";
import { addDockedToolSettings, addWidgetToolSettings } from "./toolSettings.ts";
import { updateWidgetState } from "./widgetRecords.ts";

/** Returns the layout after an action. Records that the action doesn't concern stay the same objects. */
export function NineZoneStateReducer(state: NineZoneState, action: LayoutAction): NineZoneState {
  switch (action.type) {
    case "RESIZE": {
      const { width, height } = action.size;
      // `void` discards what `Object.assign` returns, because immer takes a returned value for a
      // replacement of the draft. Only the two numbers are copied, so a size equal to the stored
      // one gives back the same layout.
      return produce(state, ({ size }) => void Object.assign(size, { width, height }));
    }
    case "PANEL_SET_COLLAPSED":
      if (action.collapsed) return updatePanelState(state, action.side, { collapsed: true });
      return expandPanel(state, action.side);
    case "PANEL_SET_PINNED":
      return updatePanelState(state, action.side, { pinned: action.pinned });
    case "PANEL_TOGGLE_PINNED":
      return updatePanelState(state, action.side, { pinned: !state.panels[action.side].pinned });
    case "PANEL_SET_RESIZABLE":
      return updatePanelState(state, action.side, { resizable: action.resizable });
    case "PANEL_SET_SIZE": {
      // The limits are those stored in the panel at this moment, so a limit set by an earlier
      // action counts for this size.
      const { minSize, maxSize } = state.panels[action.side];
      const size = getPanelSize(action.size, action.side, minSize, maxSize, state.size);
      return updatePanelState(state, action.side, { size });
    }
    // The given limit is turned into pixels against the layout's size of now. What is stored is
    // the pixel value, so a later `RESIZE` doesn't work it out again.
    case "PANEL_SET_MIN_SIZE":
      return updatePanelState(state, action.side, {
        minSize: getPanelPixelSizeFromSpec(action.side, state.size, action.minSize),
      });
    case "PANEL_SET_MAX_SIZE":
      return updatePanelState(state, action.side, {
        maxSize: getPanelPixelSizeFromSpec(action.side, state.size, action.maxSize),
      });
    case "PANEL_SET_SPLITTER_PERCENT":
      // Kept from 0 to 100: 130 is stored as 100, and -5 as 0.
      return updatePanelState(state, action.side, { splitterPercent: Math.min(Math.max(action.percent, 0), 100) });
    case "WIDGET_DEF_ADD":
      return addTab(state, action);
    case "WIDGET_TABS_REMOVE":
      // Each removal works on the layout that the one before returned, so the ids are taken one by
      // one in the order that `sortIndexes` gives them.
      return sortIndexes(action, state).reduce(removeTabForNow, state);
    case "WIDGET_TAB_ADD_TO_WIDGET":
      return addTabToWidget(state, action.id, action.widgetId);
    case "WIDGET_TAB_OPEN":
      return openWidgetTab(state, action.id);
    case "WIDGET_TAB_SHOW":
      return showWidgetTab(state, action.id);
    case "WIDGET_TAB_HIDE":
      return hideTab(state, action.id);
    case "WIDGET_TAB_CLOSE":
      return closeTab(state, action.id);
    case "WIDGET_TAB_FLOAT":
      return floatTab(state, action.id, action.position, action.size);
    case "WIDGET_TAB_POPOUT":
      return popoutTab(state, action.id, action.position, action.size);
    case "WIDGET_TAB_UNLOAD":
      return updateTabState(state, action.id, { unloaded: true });
    case "WIDGET_TAB_SET_LABEL":
      return updateTabState(state, action.id, { label: action.label });
    case "WIDGET_TAB_SET_POPOUT_BOUNDS":
      return setPopoutBounds(state, action);
    case "WIDGET_TAB_DRAG_START":
      // Called for its error alone: an unknown id throws here, before a drag of it is recorded.
      // The tab keeps its place in its widget while it is dragged.
      getTab(state, action.id);
      return { ...state, draggedTab: { tabId: action.id } };
    case "WIDGET_TAB_DRAG_END":
      return withoutDraggedTab(state);
    case "WIDGET_TAB_MOVE":
      // The drag is cleared before the move, because `moveTabs` may return its input as it is, and
      // the drag has to be over then too.
      return moveTabs(withoutDraggedTab(state), [action.id], action.id, action.target);
    case "WIDGET_SET_MINIMIZED":
      return updateWidgetState(state, action.id, { minimized: action.minimized });
    case "WIDGET_MOVE": {
      // The tabs and the active one are read before the move, which takes them out of this widget
      // one after another.
      const { tabs, activeTabId } = getWidget(state, action.id);
      return moveTabs(state, tabs, activeTabId, action.target);
    }
    case "FLOATING_WIDGET_SEND_BACK":
      return sendFloatingWidgetBack(state, action.id);
    case "FLOATING_WIDGET_BRING_TO_FRONT":
      return bringToFront(state, action.id);
    case "FLOATING_WIDGET_SET_BOUNDS":
      return updateFloatingWidgetState(state, action.id, { bounds: action.bounds });
    case "FLOATING_WIDGET_SET_USER_SIZED":
      return updateFloatingWidgetState(state, action.id, { userSized: action.userSized });
    case "POPOUT_WIDGET_SEND_BACK":
      return sendPopoutWidgetBack(state, action.id);
    case "TOOL_SETTINGS_ADD_DOCKED":
      // The tab record has to be there before the tool settings refer to it. If the tab exists
      // already, its record stays and the overrides are not used.
      return addDockedToolSettings(addTabState(state, action.id, action.overrides), action.id);
    case "TOOL_SETTINGS_ADD_WIDGET":
      return addWidgetToolSettings(state, action.id);
    case "TOOL_SETTINGS_DRAG_START": {
      const { toolSettings } = state;
      if (toolSettings?.type !== "docked") return state;
      return addFloatingWidget(state, action.newFloatingWidgetId, [toolSettings.tabId]);
    }
    case "TOOL_SETTINGS_DOCK": {
      const { toolSettings } = state;
      if (toolSettings?.type !== "widget") return state;
      const { tabId } = toolSettings;
      // The tab leaves its widget as it is docked, since the tab of docked settings may not be
      // held by a widget as well.
      return { ...removeTabFromWidget(state, tabId), toolSettings: { tabId, type: "docked", hidden: false } };
    }
    default:
      // Apps may send actions of a later version.
      action satisfies never;
      return state;
  }
}

/** Adds a tab to a section of a panel, which is made when there is room for it. */
export function addTabToPanelSection(
  state: NineZoneState,
  tabId: string,
  { side, id, index }: PanelSection,
): NineZoneState {
  // A section that exists takes the tab whatever the index says; `index` matters only for the two
  // cases below.
  if (state.widgets[id]) return addTabToWidget(state, tabId, id);
  const { widgets, maxWidgetCount } = state.panels[side];
  if (widgets.length < maxWidgetCount) return addPanelWidget(state, side, id, [tabId], index);
  // The panel is full, so the nearest existing section takes the tab: with two widgets, index 3
  // becomes `Math.min(3, 1)`, the second one.
  return addTabToWidget(state, tabId, widgets[Math.min(index, widgets.length - 1)]);
}

function addTab(
  state: NineZoneState,
  { id, overrides, location, floatingWidget, panelSection }: Extract<LayoutAction, { type: "WIDGET_DEF_ADD" }>,
): NineZoneState {
  // Comes first, as the steps below look the tab up by its id.
  const withTab = addTabState(state, id, overrides);
  // A tab that was removed for now goes back to its saved place, which outranks the location asked
  // for here.
  if (withTab.savedTabs.byId[id]?.removed) return restoreRemovedTab(withTab, id);
  if (location === "panel") return addTabToPanelSection(withTab, id, panelSection);
  if (withTab.widgets[floatingWidget.id]) return addTabToWidget(withTab, id, floatingWidget.id);
  const { preferredPosition } = floatingWidget;
  const { preferredFloatingWidgetSize: size = defaultFloatingSize, userSized } = getTab(withTab, id);
  // The home gives the panel section to which the widget can be sent back. `bounds` is left out
  // when no position is preferred, so that the cascading place from `addFloatingWidget` stands.
  // With position 10, 20 and size 400 by 400, the bounds are 10, 20, 410, 420 before they are
  // moved into the area.
  return addFloatingWidget(withTab, floatingWidget.id, [id], {
    home: { side: panelSection.side, widgetIndex: panelSection.index },
    userSized,
    ...(preferredPosition && { bounds: containInArea(state, getBounds(preferredPosition, size)) }),
  });
}

function addTabState(state: NineZoneState, id: string, overrides: Partial<TabArgs>): NineZoneState {
  // Adding a tab twice keeps the first record, with the changes made to it since.
  if (state.tabs[id]) return state;
  return produce(state, ({ tabs }) => {
    // The overrides are spread last and so win over the defaults, even where a key is given as
    // `undefined`.
    tabs[id] = {
      id,
      label: "",
      hideWithUiWhenFloating: false,
      isFloatingWidgetResizable: true,
      userSized: false,
      unloaded: false,
      ...(overrides as Partial<Omit<TabArgs, "allowedPanelTargets">>),
    };
  });
}

/** Records the window of a tab: for its next one, and for when the page opens this one again. */
function setPopoutBounds(
  state: NineZoneState,
  { id, position, size, contentSize }: Extract<LayoutAction, { type: "WIDGET_TAB_SET_POPOUT_BOUNDS" }>,
): NineZoneState {
  const location = getTabLocation(state, id);
  const bounds = { position, size, contentSize };
  // Windows tell their place more often than it changes.
  if (JSON.stringify(state.tabs[id]?.popoutBounds) === JSON.stringify(bounds)) return state;
  // The tab keeps both sizes, while the popout record takes the content size as its `size`, the
  // same one that `popoutTab` prefers when it opens a window. A tab that isn't in a window has
  // only its own record updated, and an unknown id changes nothing.
  return produce(state, ({ tabs, popoutWidgets }) => {
    const tab = tabs[id];
    if (tab) tab.popoutBounds = bounds;
    const popout = isPopoutTabLocation(location) ? popoutWidgets.byId[location.popoutWidgetId] : undefined;
    if (popout) Object.assign(popout, { position, size: contentSize });
  });
}

/**
 * Returns the same object when no tab is being dragged.
 */
function withoutDraggedTab(state: NineZoneState): NineZoneState {
  return produce(state, (draft) => void delete draft.draggedTab);
}
