/*
 * Keeps the floating widgets of a layout: their records in `byId`, their stacking in `allIds` and
 * their tabs in the shared `widgets`. Adding and removing touch all three together, so that the id
 * is in each of them or in none. The last id in `allIds` is the widget in front, which is why new
 * ones are pushed to the end and `bringToFront` moves an id there.
 */
import { produce } from "immer";
import { Rectangle, type RectangleProps } from "#ui/kit/foundation/Rectangle.ts";
import { LayoutError } from "./LayoutError.ts";
import { getTab } from "./locations.ts";
import type { FloatingWidgetState, NineZoneState, PanelHomeState, WidgetRecord } from "./NineZoneState.ts";
import { addWidgetState } from "./widgetRecords.ts";

/** How large a floating panel opens, in pixels. */
export const defaultFloatingSize = { width: 400, height: 400 };
/**
 * Also where a tab floats when no position is given.
 */
export const defaultFloatingPosition = { x: 50, y: 100 };

/** How far a new floating widget stands from the one before, in pixels. */
const cascadeStep = 32;

/** Where widgets go back to that came from no panel. */
const defaultHome: PanelHomeState = { side: "left", widgetIndex: 0 };

export function createFloatingWidgetState(id: string, fields: Partial<FloatingWidgetState> = {}): FloatingWidgetState {
  return {
    id,
    bounds: getBounds(defaultFloatingPosition, defaultFloatingSize),
    home: defaultHome,
    userSized: false,
    resizable: true,
    ...fields,
  };
}

/** Adds a widget that lies over all others. */
export function addFloatingWidget(
  state: NineZoneState,
  id: string,
  tabIds: readonly string[],
  floatingWidgetArgs: Partial<FloatingWidgetState> = {},
  widgetArgs?: Partial<WidgetRecord>,
): NineZoneState {
  // Checked first, since a second push would put the id into `allIds` twice.
  if (state.floatingWidgets.byId[id]) throw new LayoutError("Floating widget already exists");
  const withWidget = addWidgetState(state, id, tabIds, widgetArgs);
  // The first tab decides whether the widget can be resized, so at least one tab is needed;
  // without one, `getTab` throws. The given fields are spread last and win over these.
  const floatingWidget = createFloatingWidgetState(id, {
    bounds: getNewFloatingWidgetBounds(state),
    resizable: getTab(state, tabIds[0]).isFloatingWidgetResizable,
    ...floatingWidgetArgs,
  });
  return produce(withWidget, ({ floatingWidgets: { byId, allIds } }) => {
    byId[id] = floatingWidget;
    allIds.push(id);
  });
}

export function updateFloatingWidgetState(
  state: NineZoneState,
  id: string,
  { bounds, ...fields }: Partial<Omit<FloatingWidgetState, "id">>,
): NineZoneState {
  // An error thrown in the recipe drops the draft, so the layout passed in stays as it was.
  return produce(state, ({ floatingWidgets }) => {
    const floatingWidget = floatingWidgets.byId[id];
    if (!floatingWidget) throw new LayoutError("Floating widget does not exist");
    Object.assign(floatingWidget, fields);
    if (bounds) {
      const { left, top, right, bottom } = bounds;
      // The four numbers are copied into the existing bounds, so the caller's object doesn't
      // become part of the layout, and equal bounds give back the same layout.
      Object.assign(floatingWidget.bounds, { left, top, right, bottom });
    }
  });
}

/**
 * The tabs' own records stay in `tabs`; only the widget that held them goes.
 */
export function removeFloatingWidget(state: NineZoneState, id: string): NineZoneState {
  return produce(state, ({ floatingWidgets: { byId, allIds }, widgets }) => {
    if (!byId[id]) throw new LayoutError("Floating widget does not exist");
    delete byId[id];
    allIds.splice(allIds.indexOf(id), 1);
    delete widgets[id];
  });
}

export function bringToFront(state: NineZoneState, id: string): NineZoneState {
  const { byId, allIds } = state.floatingWidgets;
  if (!byId[id]) throw new LayoutError("Floating widget does not exist");
  // Keeps the same object when the widget is in front already, so that repeated calls cause no
  // change.
  if (allIds.at(-1) === id) return state;
  return produce(state, ({ floatingWidgets }) => {
    floatingWidgets.allIds = [...allIds.filter((other) => other !== id), id];
  });
}

/** Returns bounds moved into the layout's area. An area that isn't measured yet moves nothing. */
export function containInArea({ size }: NineZoneState, bounds: RectangleProps): RectangleProps {
  if (size.width === 0 || size.height === 0) return bounds;
  // The result is copied into a plain object, so the layout holds no `Rectangle` instance.
  const { left, top, right, bottom } = Rectangle.create(bounds).containIn(Rectangle.createFromSize(size));
  return { left, top, right, bottom };
}

/** Returns a place beside the floating widgets that are there. */
function getNewFloatingWidgetBounds(state: NineZoneState): RectangleProps {
  // Counts the widgets that float now, not where they lie. With three of them the shift is 96, so
  // the next stands at 146, 196 before it is moved into the area. With ten the shift is 0 again.
  const shift = cascadeStep * (state.floatingWidgets.allIds.length % 10);
  const { x, y } = defaultFloatingPosition;
  return containInArea(state, getBounds({ x: x + shift, y: y + shift }, defaultFloatingSize));
}

/**
 * Position 50, 100 with size 400 by 400 gives right 450 and bottom 500.
 */
export function getBounds(
  { x, y }: { readonly x: number; readonly y: number },
  { width, height }: { readonly width: number; readonly height: number },
): RectangleProps {
  return { left: x, top: y, right: x + width, bottom: y + height };
}
