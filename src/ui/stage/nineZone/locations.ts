/*
 * Finds where widgets and tabs lie in a layout, and looks up their records. A place isn't stored
 * with the widget or tab but searched for: a tab leads to the widget that holds it, and that
 * widget to a floating, popout or panel place. The kinds of place differ by their keys, which the
 * guards test. The location functions return `undefined` for what isn't found, while `getTab` and
 * `getWidget` throw.
 */
import { LayoutError } from "./LayoutError.ts";
import {
  type NineZoneState,
  type PanelSide,
  panelSides,
  type RecordsById,
  type TabState,
  type WidgetRecord,
} from "./NineZoneState.ts";

export interface FloatingWidgetLocation {
  readonly floatingWidgetId: string;
}
export interface PopoutWidgetLocation {
  readonly popoutWidgetId: string;
}
/**
 * `index` is the position among the panel's widgets now, and shifts when one before it is added or
 * removed.
 */
export interface PanelWidgetLocation {
  readonly side: PanelSide;
  readonly index: number;
}
export type WidgetLocation = FloatingWidgetLocation | PopoutWidgetLocation | PanelWidgetLocation;

export type FloatingTabLocation = FloatingWidgetLocation & { readonly widgetId: string };
export type PopoutTabLocation = PopoutWidgetLocation & { readonly widgetId: string };
/**
 * Has no index, unlike `PanelWidgetLocation`; pass `widgetId` to `getWidgetLocation` to get it.
 */
export interface PanelTabLocation {
  readonly side: PanelSide;
  readonly widgetId: string;
}
export type TabLocation = FloatingTabLocation | PopoutTabLocation | PanelTabLocation;

/** Returns where a widget lies. A layout that was saved may lack `popoutWidgets`. */
export function getWidgetLocation(
  state: Pick<NineZoneState, "floatingWidgets" | "panels"> & Partial<NineZoneState>,
  widgetId: string,
): WidgetLocation | undefined {
  if (state.floatingWidgets.byId[widgetId]) return { floatingWidgetId: widgetId };
  if (state.popoutWidgets?.byId[widgetId]) return { popoutWidgetId: widgetId };
  for (const side of panelSides) {
    const index = state.panels[side].widgets.indexOf(widgetId);
    if (index >= 0) return { side, index };
  }
  return undefined;
}

/** Returns where a tab lies. One that is in no widget is hidden. */
export function getTabLocation(state: NineZoneState, tabId: string): TabLocation | undefined {
  // Reads through the widgets until one holds the tab. The answer is clear only because a tab is
  // in one widget at most.
  const widget = listRecords(state.widgets).find(({ tabs }) => tabs.includes(tabId));
  const location = widget && getWidgetLocation(state, widget.id);
  if (!location) return undefined;
  // Rebuilt field by field to leave the index out; the other kinds are kept whole and gain the
  // widget's id.
  if ("side" in location) return { side: location.side, widgetId: widget.id };
  return { ...location, widgetId: widget.id };
}

type AnyLocation = WidgetLocation | TabLocation;

/**
 * Accepts `undefined`, so a search result can be passed in without a check before it. `Extract`
 * narrows to the member of the caller's own union, which keeps `widgetId` for tab locations.
 */
export function isFloatingWidgetLocation<T extends AnyLocation>(
  location: T | undefined,
): location is Extract<T, FloatingWidgetLocation> {
  return location !== undefined && "floatingWidgetId" in location;
}

export function isPopoutWidgetLocation<T extends AnyLocation>(
  location: T | undefined,
): location is Extract<T, PopoutWidgetLocation> {
  return location !== undefined && "popoutWidgetId" in location;
}

export function isPanelWidgetLocation<T extends AnyLocation>(
  location: T | undefined,
): location is Extract<T, { readonly side: PanelSide }> {
  return location !== undefined && "side" in location;
}

/**
 * The same function as the widget guard, with its type fixed to tab locations.
 */
export const isFloatingTabLocation = isFloatingWidgetLocation<TabLocation>;
export const isPopoutTabLocation = isPopoutWidgetLocation<TabLocation>;
export const isPanelTabLocation = isPanelWidgetLocation<TabLocation>;

/**
 * For callers that can't go on without the tab. The id goes into the error through a function.
 */
export function getTab(state: NineZoneState, tabId: string): TabState {
  const tab = state.tabs[tabId];
  if (!tab) throw new LayoutError("Tab does not exist", () => ({ tabId }));
  return tab;
}

export function getWidget(state: NineZoneState, widgetId: string): WidgetRecord {
  const widget = state.widgets[widgetId];
  if (!widget) throw new LayoutError("Widget does not exist", () => ({ widgetId }));
  return widget;
}

/** Returns the records in the order in which they were added. */
export function listRecords<T>(records: RecordsById<T>): readonly T[] {
  // `Object.values` follows insertion order for ids that aren't whole numbers; those would come
  // first, by value. The filter drops ids whose record is `undefined`.
  return Object.values(records).filter((record) => record !== undefined);
}
