/*
 * Runs the layout reducer on short lists of actions and compares the outcome, mostly as text. The
 * start layout of five tabs is built once through the reducer itself and shared, which works
 * because actions return new states instead of changing the old one. `show` writes a layout as one
 * line, so a table row is a list of actions and the line expected after them. A long pseudo-random
 * run then looks for faults after each step, and two small tables cover the way back of floating
 * widgets and the limits of panel sizes.
 */
import { describe, expect, test } from "vitest";
import { createNineZoneState } from "./createNineZoneState.ts";
import { findLayoutFault } from "./findLayoutFault.ts";
import { getSendBackHomeState } from "./getSendBackHomeState.ts";
import type { DropTarget, LayoutAction } from "./LayoutAction.ts";
import { getTabLocation } from "./locations.ts";
import { type NineZoneState, type PanelSide, panelSides } from "./NineZoneState.ts";
import { NineZoneStateReducer } from "./NineZoneStateReducer.ts";
import { getPanelSize, getWidgetPanelSectionId } from "./panels.ts";

/**
 * Applies the actions from left to right, each to the outcome of the one before. If one is
 * refused, the error ends the whole call and there is no outcome.
 */
const reduce = (state: NineZoneState, ...actions: readonly LayoutAction[]) =>
  actions.reduce(NineZoneStateReducer, state);

function add(id: string, side: PanelSide, index = 0): LayoutAction {
  // The section's id follows from side and index, so tabs that are added to the same section share
  // a widget, as a, b and c do.
  const panelSection = { id: getWidgetPanelSectionId(side, index), side, index };
  return {
    type: "WIDGET_DEF_ADD",
    id,
    overrides: { label: id },
    location: "panel",
    floatingWidget: { id },
    panelSection,
  };
}

/** Left: [a, b, c] above [d]; right: [e]. */
const layout = reduce(
  createNineZoneState({ size: { width: 1000, height: 800 } }),
  ...[add("a", "left"), add("b", "left"), add("c", "left"), add("d", "left", 1), add("e", "right")],
);

/** The tabs of each place that has some, such as "left: a b | d". The active tab is in capitals. */
function show(state: NineZoneState): string {
  const showWidget = (id: string) => {
    const { tabs = [], activeTabId } = state.widgets[id] ?? {};
    return tabs.map((tab) => (tab === activeTabId ? tab.toUpperCase() : tab)).join(" ");
  };
  const places = [
    ...panelSides.map((side) => [side, state.panels[side].widgets] as const),
    ["floating", state.floatingWidgets.allIds] as const,
    ["popout", state.popoutWidgets.allIds] as const,
  ];
  // Places without widgets vanish through the empty array. In the start layout the left panel
  // gives `A b c | D` and the right one `E`.
  return places
    .flatMap(([name, ids]) => (ids.length > 0 ? `${name}: ${ids.map(showWidget).join(" | ")}` : []))
    .join("; ");
}

const [leftStart, leftEnd, rightStart] = ["leftStart", "leftEnd", "rightStart"];
const hide = (id: string): LayoutAction => ({ type: "WIDGET_TAB_HIDE", id });
const open = (id: string): LayoutAction => ({ type: "WIDGET_TAB_OPEN", id });
const close = (id: string): LayoutAction => ({ type: "WIDGET_TAB_CLOSE", id });
const float = (id: string): LayoutAction => ({ type: "WIDGET_TAB_FLOAT", id });
const popout = (id: string): LayoutAction => ({ type: "WIDGET_TAB_POPOUT", id });
const move = (id: string, target: DropTarget): LayoutAction => ({ type: "WIDGET_TAB_MOVE", id, target });
const remove = (...ids: string[]): LayoutAction => ({ type: "WIDGET_TABS_REMOVE", ids });

describe("NineZoneStateReducer", () => {
  // A floated tab that is sent back joins its widget at the end (`b c A`), while one from a window
  // takes its old place (`a B c`). With a and b hidden, b opens before c, as in the old order. In
  // the last row the tabs are all added to the left, yet e returns to the right, b to its window,
  // and c stays hidden: the remembered place beats the given one.
  test.each<[string, readonly LayoutAction[], string]>([
    ["starts with the first tab of each section", [], "left: A b c | D; right: E"],
    ["hides the active tab", [hide("a")], "left: B c | D; right: E"],
    ["opens a tab where it was", [hide("b"), open("b")], "left: a B c | D; right: E"],
    ["opens one of two hidden tabs in its order", [hide("a"), hide("b"), open("b")], "left: B c | D; right: E"],
    ["opens the tab of a section that has gone", [hide("d"), open("d")], "left: A b c | D; right: E"],
    ["closes a tab behind the next one", [close("a")], "left: a B c | D; right: E"],
    [
      "moves a tab within its widget",
      [move("a", { type: "tab", widgetId: leftStart, tabIndex: 2 })],
      "left: b c A | D; right: E",
    ],
    [
      "moves a tab to another widget",
      [move("b", { type: "widget", widgetId: rightStart })],
      "left: A c | D; right: e B",
    ],
    [
      "leaves a lone tab that is dropped on itself",
      [move("d", { type: "widget", widgetId: leftEnd })],
      "left: A b c | D; right: E",
    ],
    [
      "moves a lone tab above its neighbour",
      [move("d", { type: "section", side: "left", sectionIndex: 0, newWidgetId: "n" })],
      "left: D | A b c; right: E",
    ],
    [
      "moves a tab to an empty panel",
      [move("c", { type: "panel", side: "bottom", newWidgetId: "n" })],
      "left: A b | D; right: E; bottom: C",
    ],
    [
      "moves a widget with its tabs",
      [{ type: "WIDGET_MOVE", id: leftStart, target: { type: "widget", widgetId: rightStart } }],
      "left: D; right: e A b c",
    ],
    [
      "floats and comes back to its widget",
      [float("a"), { type: "FLOATING_WIDGET_SEND_BACK", id: "?" }],
      "left: b c A | D; right: E",
    ],
    [
      "floats a whole section, which comes back",
      [float("d"), { type: "FLOATING_WIDGET_SEND_BACK", id: "?" }],
      "left: A b c | D; right: E",
    ],
    [
      "has a window, and comes back to its place",
      [popout("b"), { type: "POPOUT_WIDGET_SEND_BACK", id: "?" }],
      "left: a B c | D; right: E",
    ],
    [
      "comes back from a window when it is hidden and opened",
      [popout("b"), hide("b"), open("b")],
      "left: a B c | D; right: E",
    ],
    [
      "keeps the place of tabs that are away for a time",
      [
        popout("b"),
        hide("c"),
        remove("a", "b", "c", "e"),
        add("e", "left"),
        add("c", "left"),
        add("b", "left"),
        add("a", "left"),
      ],
      "left: A | D; right: E; popout: B",
    ],
  ])("%s", (_, actions, expected) => {
    const end = actions.reduce((state, action) => {
      // The actions that float a tab or give it a window carry no id for the new widget, so `?` is
      // replaced by the id found in the state just before the action that needs it.
      const newest = state.floatingWidgets.allIds.at(-1) ?? state.popoutWidgets.allIds.at(-1) ?? "";
      return reduce(state, "id" in action && action.id === "?" ? { ...action, id: newest } : action);
    }, layout);
    expect(show(end)).toBe(expected);
  });

  test("a panel collapses with its last open widget, and opens with a size", () => {
    const closed = reduce(layout, close("e"));
    expect(closed.panels.right).toMatchObject({ collapsed: true });
    // No action here gives the right panel a size, yet it must have one once it is open, since a
    // panel without a size doesn't show.
    expect(reduce(closed, open("e")).panels.right).toMatchObject({ collapsed: false, size: 200 });
    // After both actions d's section is alone in the left panel. It must not be minimized, or the
    // panel would show a bare tab bar.
    const left = reduce(layout, close("d"), {
      type: "WIDGET_MOVE",
      id: leftStart,
      target: { type: "widget", widgetId: rightStart },
    });
    expect(left.widgets[leftEnd]).toMatchObject({ minimized: false });
  });

  test("an action replaces the records that it changes and no others", () => {
    const resized = reduce(layout, { type: "PANEL_SET_SIZE", side: "left", size: 300 });
    // `toBe` compares identity: an equal copy would look like a change to code that compares
    // records.
    expect(resized.panels.right).toBe(layout.panels.right);
    expect(resized.widgets).toBe(layout.widgets);
    expect(reduce(resized, { type: "PANEL_SET_SIZE", side: "left", size: 300 })).toBe(resized);
  });

  test("refuses what doesn't fit, and leaves the layout as it was", () => {
    // The tabs b and c stay behind in the start section, so the panel would need a third one. The
    // lone tab d in the table above may move like this because its own section goes.
    const third = move("a", { type: "section", side: "left", sectionIndex: 0, newWidgetId: "n" });
    expect(() => reduce(layout, third)).toThrow("Max widget count exceeded");
    expect(() => reduce(layout, open("x"))).toThrow("Tab does not exist");
    expect(() => reduce(layout, { type: "WIDGET_TAB_ADD_TO_WIDGET", id: "a", widgetId: rightStart })).toThrow(
      "Tab is already in a widget",
    );
    expect(show(layout)).toBe("left: A b c | D; right: E");
  });

  test("docked tool settings hide and show without a place among the panels", () => {
    const docked = reduce(layout, { type: "TOOL_SETTINGS_ADD_DOCKED", id: "t", overrides: {} });
    // The docked tab is in no widget, so hiding it sets a flag in `toolSettings`.
    expect(reduce(docked, hide("t")).toolSettings).toMatchObject({ hidden: true });
    expect(reduce(docked, hide("t"), { type: "WIDGET_TAB_SHOW", id: "t" })).toEqual(docked);
    const floating = reduce(docked, { type: "TOOL_SETTINGS_DRAG_START", newFloatingWidgetId: "f" });
    expect(getTabLocation(floating, "t")).toEqual({ floatingWidgetId: "f", widgetId: "f" });
    // Docking must leave no trace of the floating widget or of the tab's place in it.
    expect(reduce(floating, { type: "TOOL_SETTINGS_DOCK" })).toEqual(docked);
  });

  test("keeps every widget and tab in exactly one place, whatever is done", () => {
    // The fixed seed makes each run the same, so a failure can be repeated. The first draw is
    // 48271, and 48271 % 6 is 1, which picks `b`; the second is 48271 * 48271 % 2147483647 =
    // 182605794. The products stay below 2^53 and are therefore exact.
    let seed = 1;
    const pick = <T>(items: readonly T[]): T => {
      seed = (seed * 48271) % 2147483647;
      return items[seed % items.length];
    };
    let state = reduce(layout, { type: "TOOL_SETTINGS_ADD_DOCKED", id: "t", overrides: {} });
    for (let step = 0; step < 3000; step++) {
      const id = pick(["a", "b", "c", "d", "e", "t"]);
      const widgetId = pick(Object.keys(state.widgets));
      const side = pick(panelSides);
      // The nested picks run whether or not their target is chosen, so each step makes seven
      // draws. The step number keeps new ids apart from those of earlier steps.
      const target = pick<DropTarget>([
        { type: "widget", widgetId },
        { type: "tab", widgetId, tabIndex: pick([0, 1, 2]) },
        { type: "panel", side, newWidgetId: `n${step}` },
        { type: "section", side, sectionIndex: pick([0, 1]), newWidgetId: `n${step}` },
        { type: "floating", newWidgetId: `n${step}`, position: { x: 10, y: 10 } },
      ]);
      const action = pick<LayoutAction>([
        ...[hide(id), open(id), close(id), float(id), popout(id), move(id, target), remove(id), add(id, side)],
        { type: "WIDGET_TAB_SHOW", id },
        { type: "WIDGET_MOVE", id: widgetId, target },
        { type: "FLOATING_WIDGET_SEND_BACK", id: widgetId },
        { type: "POPOUT_WIDGET_SEND_BACK", id: widgetId },
        { type: "TOOL_SETTINGS_DRAG_START", newFloatingWidgetId: `n${step}` },
        { type: "TOOL_SETTINGS_DOCK" },
      ]);
      try {
        // The assignment happens only if the reducer returns, so after a refusal the run goes on
        // from the state before it.
        state = reduce(state, action);
      } catch (error) {
        // What doesn't fit is refused; anything else is a fault.
        expect(error).toMatchObject({ category: "UiFramework.Layout" });
      }
      // Refused actions are followed by this check too; the message tells which of the 3000 steps
      // failed.
      expect(findLayoutFault(state), `after step ${step}, ${JSON.stringify(action)}`).toBeUndefined();
    }
  });
});

// A widget that still exists wins over the index: `leftStart` is chosen although index 1 is
// `leftEnd`. If it is gone, the full left panel offers its section at the index, while the right
// panel, with one section, gets a new one: at 0 for the lost widget, at 1 when no widget was
// named. An empty panel needs no more than its side.
test.each([
  [
    "the widget it came from",
    { side: "left", widgetId: leftStart, widgetIndex: 1 },
    { side: "left", widgetId: leftStart },
  ],
  ["the section at its index", { side: "left", widgetIndex: 1 }, { side: "left", widgetId: leftEnd }],
  ["a widget of a full panel", { side: "left", widgetId: "gone", widgetIndex: 1 }, { side: "left", widgetId: leftEnd }],
  ["a new section", { side: "right", widgetId: "gone", widgetIndex: 1 }, { side: "right", sectionIndex: 0 }],
  ["a new end section", { side: "right", widgetIndex: 1 }, { side: "right", sectionIndex: 1 }],
  ["an empty panel", { side: "top", widgetIndex: 0 }, { side: "top" }],
] as const)("a floating widget goes back to %s", (_, home, expected) => {
  const floating = reduce(layout, move("b", { type: "floating", newWidgetId: "f", position: { x: 0, y: 0 } }));
  const { byId, allIds } = floating.floatingWidgets;
  // Puts the row's home in place of the one that the move recorded.
  const state = { ...floating, floatingWidgets: { byId: { f: { ...byId.f, home } }, allIds } };
  expect(getSendBackHomeState(state as NineZoneState, "f")).toEqual(expected);
});

// For the left panel a percentage is taken of the layout's width: 25% of 1000 is 250, which lies
// within 200 and 400. The upper limit has the last word: 300 is raised to 500, then cut to 400.
// Limits alone don't give a panel a size.
test.each([
  ["pixels", 300, undefined, undefined, 300],
  ["percent of the width", { percentage: 25 }, 200, 400, 250],
  ["the smallest size", 100, 200, 400, 200],
  ["the largest where limits cross", 300, 500, 400, 400],
  ["none", undefined, 200, 400, undefined],
] as const)("a panel's size is %s", (_, size, min, max, expected) => {
  expect(getPanelSize(size, "left", min, max, layout.size)).toBe(expected);
});
