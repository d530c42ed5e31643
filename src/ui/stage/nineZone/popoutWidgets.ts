/*
 * Adds and removes widgets that have a window of their own. Such a widget is held twice under one
 * id, as a record in `widgets` and as an entry in `popoutWidgets`, so adding and removing change
 * both in one step.
 */
import { produce } from "immer";
import { LayoutError } from "./LayoutError.ts";
import type { NineZoneState, PopoutWidgetState, WidgetRecord } from "./NineZoneState.ts";
import { addWidgetState } from "./widgetRecords.ts";

/** How large a window with a panel opens, in pixels. */
export const defaultPopoutSize = { width: 600, height: 800 };

export function createPopoutWidgetState(id: string, fields: Partial<PopoutWidgetState> = {}): PopoutWidgetState {
  return { id, size: defaultPopoutSize, ...fields };
}

export function addPopoutWidget(
  state: NineZoneState,
  id: string,
  tabs: readonly string[],
  popoutWidgetArgs?: Partial<PopoutWidgetState>,
  widgetArgs?: Partial<WidgetRecord>,
): NineZoneState {
  if (tabs.length !== 1) throw new LayoutError("Popout widget should contain one tab only", () => ({ tabs }));
  const popoutWidget = createPopoutWidgetState(id, popoutWidgetArgs);
  return produce(addWidgetState(state, id, tabs, widgetArgs), ({ popoutWidgets: { byId, allIds } }) => {
    byId[id] = popoutWidget;
    allIds.push(id);
  });
}

export function removePopoutWidget(state: NineZoneState, id: string): NineZoneState {
  return produce(state, ({ popoutWidgets: { byId, allIds }, widgets }) => {
    // This has to come before the `splice`: for an unknown id `indexOf` gives -1, and `splice(-1,
    // 1)` would take the last id out of `allIds`.
    if (!byId[id]) throw new LayoutError("Popout widget does not exist");
    delete byId[id];
    allIds.splice(allIds.indexOf(id), 1);
    delete widgets[id];
  });
}
