/*
 * Moves tabs between widgets, panels, floating widgets and windows. A move first reads what it
 * needs of the old place, then takes the tabs out, then puts them into the new one. This order
 * matters because a widget goes with its last tab, and its place in the panel with it. Homes link
 * the ways out and back: floating stores one with the widget and a popout saves one with the tab,
 * and sending back reads them.
 */
import { Guid } from "#core/ids/Guid.ts";
import type { SizeProps } from "#ui/kit/foundation/Rectangle.ts";
import {
  addFloatingWidget,
  containInArea,
  defaultFloatingPosition,
  defaultFloatingSize,
  getBounds,
} from "./floatingWidgets.ts";
import { getSendBackHomeState } from "./getSendBackHomeState.ts";
import type { DropTarget } from "./LayoutAction.ts";
import { LayoutError } from "./LayoutError.ts";
import {
  getTab,
  getTabLocation,
  getWidget,
  getWidgetLocation,
  isFloatingTabLocation,
  isPanelTabLocation,
  isPanelWidgetLocation,
} from "./locations.ts";
import type { NineZoneState, PanelHomeState, PositionProps } from "./NineZoneState.ts";
import { addPanelWidget, getWidgetPanelSectionId } from "./panels.ts";
import { addPopoutWidget, defaultPopoutSize } from "./popoutWidgets.ts";
import { openWidgetTab, saveTabHome } from "./showTabs.ts";
import {
  addRemovedTab,
  defaultHomeState,
  insertTabToWidget,
  isFloatingWidgetRestoreState,
  removeTabFromWidget,
  updateTabState,
} from "./tabs.ts";

/** Moves tabs to a place, in their order, and shows the active one there. */
export function moveTabs(
  state: NineZoneState,
  tabIds: readonly string[],
  activeTabId: string,
  target: DropTarget,
): NineZoneState {
  // Tabs that make up the whole target widget stay where they are. Taking them out would remove
  // the widget before they could be put back. An unknown target throws here, before anything has
  // moved.
  if ((target.type === "widget" || target.type === "tab") && isWholeWidget(state, target.widgetId, tabIds))
    return state;
  if (target.type === "floating") {
    const { newWidgetId, position, size } = target;
    return floatTabs(state, tabIds, activeTabId, newWidgetId, position, size);
  }
  // From here on indexes count without the moved tabs: in a, b, c, moving a to index 1 leaves b, c
  // and gives b, a, c.
  const free = tabIds.reduce(removeTabFromWidget, state);
  return openWidgetTab(insertTabs(free, tabIds, target), activeTabId);
}

function insertTabs(
  state: NineZoneState,
  tabIds: readonly string[],
  target: Exclude<DropTarget, { type: "floating" }>,
): NineZoneState {
  if (target.type === "section")
    return addPanelWidget(state, target.side, target.newWidgetId, tabIds, target.sectionIndex);
  if (target.type === "panel") {
    // Counted after the tabs were taken out, so a section that they emptied leaves room for a new
    // one.
    const { widgets, maxWidgetCount } = state.panels[target.side];
    if (widgets.length < maxWidgetCount)
      return addPanelWidget(state, target.side, target.newWidgetId, tabIds, widgets.length);
    // A full panel takes the tabs into its last widget, behind those already there.
    return insertTabs(state, tabIds, { type: "widget", widgetId: widgets[widgets.length - 1] });
  }
  const index = target.type === "tab" ? target.tabIndex : getWidget(state, target.widgetId).tabs.length;
  // Adding `i` keeps the tabs in order: two tabs put at index 1 go to 1 and 2. Without it, the
  // second would land before the first.
  return tabIds.reduce((next, id, i) => insertTabToWidget(next, id, target.widgetId, index + i), state);
}

/** Moves the tabs of a floating widget to where `getSendBackHomeState` says. */
export function sendFloatingWidgetBack(state: NineZoneState, id: string): NineZoneState {
  const home = getSendBackHomeState(state, id);
  const { tabs, activeTabId } = getWidget(state, id);
  if ("widgetId" in home) return moveTabs(state, tabs, activeTabId, { type: "widget", widgetId: home.widgetId });
  const { side } = home;
  // An empty panel comes without a section index, and its first section is made.
  const sectionIndex = "sectionIndex" in home ? home.sectionIndex : 0;
  const sectionId = getWidgetPanelSectionId(side, sectionIndex);
  // The widget of the other section may have that id, once sections have moved.
  const newWidgetId = state.widgets[sectionId] ? Guid.createValue() : sectionId;
  return moveTabs(state, tabs, activeTabId, { type: "section", side, sectionIndex, newWidgetId });
}

/**
 * The widget gets a new id on each call, and a position left out falls back to the default.
 */
export function floatTab(
  state: NineZoneState,
  id: string,
  position: PositionProps = defaultFloatingPosition,
  size?: SizeProps,
): NineZoneState {
  return floatTabs(state, [id], id, Guid.createValue(), position, size);
}

/** Gives a tab a window of its own. */
export function popoutTab(state: NineZoneState, id: string, position?: PositionProps, size?: SizeProps): NineZoneState {
  const { popoutBounds } = getTab(state, id);
  // The inner calls run first: the home is saved while the tab still has its place, and only then
  // is the tab taken out.
  const free = removeTabFromWidget(updateTabState(saveTabHome(state, id), id, { unloaded: false }), id);
  // What the caller gives wins over what the tab remembers. Of the remembered sizes the content's
  // comes first, and the default serves a tab that never had a window.
  return addPopoutWidget(free, Guid.createValue(), [id], {
    position: position ?? popoutBounds?.position,
    size: size ?? popoutBounds?.contentSize ?? popoutBounds?.size ?? defaultPopoutSize,
  });
}

/** Returns the tab of a window to where it was before. */
export function sendPopoutWidgetBack(state: NineZoneState, id: string): NineZoneState {
  if (!state.popoutWidgets.byId[id]) throw new LayoutError("Popout widget does not exist");
  // A window holds exactly one tab, so the active one is all there is to move.
  const { activeTabId } = getWidget(state, id);
  return openWidgetTab(addRemovedTab(removeTabFromWidget(state, activeTabId), activeTabId), activeTabId);
}

function floatTabs(
  state: NineZoneState,
  tabIds: readonly string[],
  activeTabId: string,
  newWidgetId: string,
  position: PositionProps,
  size?: SizeProps,
): NineZoneState {
  // The active tab speaks for the whole group: its preferred size, its home and its `userSized`
  // are used, and the other tabs' are not.
  const { preferredFloatingWidgetSize, userSized } = getTab(state, activeTabId);
  const bounds = getBounds(position, size ?? preferredFloatingWidgetSize ?? defaultFloatingSize);
  // Read before the tabs are taken out, since the tab has no location afterwards.
  const home = getPanelHome(state, activeTabId);
  const free = tabIds.reduce(removeTabFromWidget, state);
  const floating = addFloatingWidget(
    free,
    newWidgetId,
    tabIds,
    {
      bounds: containInArea(state, bounds),
      // A place that goes with its last tab is found again by its section.
      home: home.widgetId && free.widgets[home.widgetId] ? home : { side: home.side, widgetIndex: home.widgetIndex },
      userSized: userSized || size !== undefined,
    },
    { activeTabId },
  );
  // Only the active tab is marked as loaded; the others keep their value.
  return updateTabState(floating, activeTabId, { unloaded: false });
}

/** Returns the place in a panel that a tab has, or had before it floated, was hidden, or had a window. */
function getPanelHome(state: NineZoneState, tabId: string): PanelHomeState {
  const location = getTabLocation(state, tabId);
  if (isPanelTabLocation(location)) {
    const { side, widgetId } = location;
    const place = getWidgetLocation(state, widgetId);
    // The index is kept beside the widget's id, so that the section can be found again when that
    // widget is gone.
    return { side, widgetId, widgetIndex: isPanelWidgetLocation(place) ? place.index : 0 };
  }
  const floatingWidget = isFloatingTabLocation(location)
    ? state.floatingWidgets.byId[location.floatingWidgetId]
    : undefined;
  // A tab that floats already passes on the home of its widget, so floating it again doesn't lose
  // the panel it came from.
  if (floatingWidget) return floatingWidget.home;
  // Reached by tabs in a window or in no widget. `popoutTab` saves the home read here, and a tab
  // without one gets the default.
  const home = state.savedTabs.byId[tabId]?.home ?? defaultHomeState;
  // A tab saved while it floated has its panel one level deeper, in the home of that floating
  // widget.
  return isFloatingWidgetRestoreState(home) ? home.floatingWidget.home : home;
}

/**
 * Also true when `tabIds` has tabs from elsewhere, as long as none of the widget's own is left
 * out.
 */
function isWholeWidget(state: NineZoneState, widgetId: string, tabIds: readonly string[]): boolean {
  return getWidget(state, widgetId).tabs.every((id) => tabIds.includes(id));
}
