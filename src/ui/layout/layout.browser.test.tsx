/*
 * Drives the layout in a real browser, by pointer and keyboard, and checks both the state in the
 * store and what is drawn from it. A dispatched action runs through the reducer into the store
 * that the mounted layout reads, so tests can prepare a case by actions and then go on by hand.
 * Sizes and positions count on the window of 1200 by 700 pixels that the shared setup asks for.
 * Whatever outlives a test, such as listeners and global settings, is undone through
 * onTestFinished, which runs after a failed expectation too.
 */
import { useState } from "react";
import { expect, onTestFinished, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { ThemeProvider } from "#ui/kit/theme/ThemeProvider.tsx";
import { createNineZoneState } from "#ui/stage/nineZone/createNineZoneState.ts";
import type { LayoutAction } from "#ui/stage/nineZone/LayoutAction.ts";
import type { PanelSide } from "#ui/stage/nineZone/NineZoneState.ts";
import { NineZoneStateReducer } from "#ui/stage/nineZone/NineZoneStateReducer.ts";
import { getWidgetPanelSectionId } from "#ui/stage/nineZone/panels.ts";
import { UiShowHideManager } from "#ui/stage/visibility/UiShowHideManager.ts";
import { createLayoutStore, useTabId } from "./LayoutContext.ts";
import { NineZone } from "./NineZone.tsx";
import { usePreviewFeaturesStore } from "./previewFeatures.ts";
import { StandardLayout } from "./StandardLayout.tsx";

/**
 * The id is also the label, so tests find a tab, its region and its content by one name. The
 * section id is derived from side and index alone, so panels added with the same pair meet in one
 * section.
 */
function add(id: string, side: PanelSide, index = 0): LayoutAction {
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

/** Left: Model and Levels above Views; right: Properties. */
function createLayout() {
  // Model and Levels both have index 0 and become tabs of one widget, whereas Views has index 1
  // and gets a widget of its own below them.
  const actions = [add("Model", "left"), add("Levels", "left"), add("Views", "left", 1), add("Properties", "right")];
  const layout = createLayoutStore(actions.reduce(NineZoneStateReducer, createNineZoneState()));
  // With true, the result of the reducer replaces the state instead of being merged into it, so a
  // key that the reducer leaves out is gone.
  const dispatch = (action: LayoutAction) => layout.setState(NineZoneStateReducer(layout.getState(), action), true);
  return { layout, dispatch };
}

/**
 * Holds two things that are easily lost when a panel moves: the typed text lives in React state
 * and would be empty after a remount, and the scroll position lives in the DOM element alone. One
 * element serves all tabs, as the id comes from the context around it.
 */
function Panel() {
  const id = useTabId();
  const [text, setText] = useState("");
  return (
    <div data-testid={id} style={{ height: 100, overflow: "auto" }}>
      <input aria-label={`Find in ${id}`} value={text} onChange={({ target }) => setText(target.value)} />
      <div style={{ height: 1000 }} />
    </div>
  );
}

async function show() {
  await page.viewport(1200, 700);
  const { layout, dispatch } = createLayout();
  const screen = await render(
    <ThemeProvider theme="light" style={{ position: "fixed", inset: 0 }}>
      <NineZone layout={layout} dispatch={dispatch} widgetContent={<Panel />}>
        <StandardLayout>
          <section aria-label="View" style={{ height: "100%" }} />
        </StandardLayout>
      </NineZone>
    </ThemeProvider>,
  );
  const view = screen.getByRole("region", { name: "View" });
  // A ResizeObserver reports once as soon as it begins to observe. Starting at -1 makes that first
  // report 0, so only real changes of the size count.
  let numResizes = -1;
  const observer = new ResizeObserver(() => numResizes++);
  observer.observe(view.element());
  return { layout, dispatch, screen, view, getNumResizes: () => numResizes };
}

const widthOf = (element: Element) => element.getBoundingClientRect().width;

/**
 * Listening on the document in the capture phase gets each move before handlers further down the
 * tree, even if one of them stops the event. The removal must name capture as well, or it would
 * not match this listener.
 */
function onEachMove(listener: () => void) {
  document.addEventListener("pointermove", listener, { capture: true });
  onTestFinished(() => document.removeEventListener("pointermove", listener, { capture: true }));
}

test("a tab is dragged below another panel, with what people have typed and scrolled", async () => {
  const { screen, layout } = await show();
  const input = screen.getByRole("textbox", { name: "Find in Model" });
  await input.fill("wall");
  // The content is over 1000 pixels long in a box of 100, so 77 is well within what can be
  // scrolled and isn't cut off.
  screen.getByTestId("Model").element().scrollTop = 77;
  const places = new Set<string>();
  // The places to drop exist only while something is dragged, so their names are gathered on the
  // way. The set keeps each name once, however many moves show it.
  onEachMove(() => {
    for (const place of document.querySelectorAll(".nz-drop")) places.add(place.textContent);
  });
  const properties = screen.getByRole("region", { name: "Properties" });
  await userEvent.dragAndDrop(screen.getByRole("tab", { name: "Model" }), properties, {
    targetPosition: { x: 100, y: 500 },
  });
  expect([...places].filter(Boolean)).toEqual(
    expect.arrayContaining(["Below Properties", "Above Properties", "At the top", "At the bottom", "Beside Views"]),
  );
  const { panels, widgets, draggedTab } = layout.getState();
  expect(panels.right.widgets.map((id) => widgets[id]?.tabs)).toEqual([["Properties"], ["Model"]]);
  expect(draggedTab).toBeUndefined();
  expect(input.element()).toHaveValue("wall");
  expect(screen.getByTestId("Model").element().scrollTop).toBe(77);
  expect(document.querySelector(".nz-drop")).toBeNull();
});

test("a tab for which there is no room is dragged out of the menu", async () => {
  const { screen, layout, dispatch } = await show();
  // Together with Properties the right panel then has four tabs, more than fit its width, and the
  // last one added has to be taken from the menu.
  for (const name of ["Categories", "Drawings", "Changes"]) dispatch(add(name, "right"));
  await screen.getByRole("button", { name: "More tabs" }).click();
  const target = screen.getByRole("region", { name: "Views" });
  await userEvent.dragAndDrop(screen.getByRole("menuitem", { name: "Changes" }), target);
  const { panels, widgets } = layout.getState();
  expect(panels.left.widgets.map((id) => widgets[id]?.tabs)).toEqual([
    ["Model", "Levels"],
    ["Views", "Changes"],
  ]);
  await expect.element(screen.getByRole("menu")).not.toBeInTheDocument();
});

test("the content keeps its size until the border of a panel is let go", async () => {
  const { screen, view, getNumResizes } = await show();
  const border = screen.getByRole("separator", { name: "Resize the panel: Left panel" });
  const panel = screen.getByRole("region", { name: "Left panel" }).element();
  const before = widthOf(view.element());
  const widths = new Set<number>();
  onEachMove(() => widths.add(widthOf(view.element())));
  await userEvent.dragAndDrop(border, view, { targetPosition: { x: 100, y: 300 } });
  // One width in the set means that the view kept its size during the whole drag; had it followed
  // the pointer, each step would have added another.
  expect([...widths]).toEqual([before]);
  await expect.poll(() => widthOf(panel)).toBeGreaterThan(380);
  // The left panel starts 288 pixels wide, so letting go at 100 within the view puts the border
  // near 388. What the panel gains the view loses, and their sum stays the same; the precision of
  // -1 allows a difference of less than 5 pixels.
  expect(widthOf(view.element()) + widthOf(panel)).toBeCloseTo(before + 288, -1);
  // The new width arrives in one step after the release, not in several.
  await expect.poll(getNumResizes).toBe(1);
});

test("the keyboard goes from region to region, and moves, floats and docks panels", async () => {
  const { screen, layout } = await show();
  const getRegion = () => document.activeElement?.closest("[data-nz-region]")?.getAttribute("aria-label");
  const regions: unknown[] = [];
  for (let i = 0; i < 3; i++) {
    await userEvent.keyboard("{F6}");
    regions.push(getRegion());
  }
  // The third press comes back to the start, so the regions form a ring.
  expect(regions).toEqual(["Left panel", "Right panel", "Left panel"]);
  (screen.getByRole("tab", { name: "Views" }).element() as HTMLElement).focus();
  // Past the content's own buttons: own window, float, move to.
  await userEvent.keyboard("{Tab}{Tab}{Tab}{Enter}");
  await expect.element(screen.getByRole("menuitem", { name: "Right panel" })).toHaveFocus();
  await userEvent.keyboard("{Enter}");
  const { panels, widgets } = layout.getState();
  expect(panels.right.widgets.map((id) => widgets[id]?.tabs)).toEqual([["Properties"], ["Views"]]);
  await expect.element(screen.getByRole("tab", { name: "Views" })).toHaveFocus();
  await screen.getByRole("region", { name: "Views" }).getByRole("button", { name: "Float" }).click();
  expect(layout.getState().floatingWidgets.allIds).toHaveLength(1);
  await screen.getByRole("region", { name: "Views" }).getByRole("button", { name: "Dock" }).click();
  expect(layout.getState().floatingWidgets.allIds).toEqual([]);
  await expect.element(screen.getByRole("tab", { name: "Views" })).toHaveFocus();
});

test("a click in the view folds the panels that lie over it, if people want that", async () => {
  const { layout, dispatch, view } = await show();
  // The setting below belongs to the manager and not to this layout, so the cleanup is registered
  // before the setting is touched.
  onTestFinished(() => UiShowHideManager.terminate());
  dispatch({ type: "PANEL_SET_PINNED", side: "right", pinned: false });
  const getFolded = () => Object.values(layout.getState().panels).filter(({ collapsed }) => collapsed);
  UiShowHideManager.autoCollapseUnpinnedPanels = false;
  await userEvent.click(view, { position: { x: 300, y: 300 } });
  // The window is wide enough for panels to stay beside the content, so the setting alone decides
  // here. Once it is on, the same click folds the right panel only, since the left one is still
  // pinned.
  expect(getFolded()).toEqual([]);
  UiShowHideManager.autoCollapseUnpinnedPanels = true;
  await userEvent.click(view, { position: { x: 300, y: 300 } });
  expect(getFolded().map(({ side }) => side)).toEqual(["right"]);
});

test("a floating panel is moved and resized, and stays within a window that becomes smaller", async () => {
  const { screen, layout, dispatch, view } = await show();
  dispatch({ type: "WIDGET_TAB_FLOAT", id: "Views", position: { x: 400, y: 200 }, size: { width: 300, height: 200 } });
  const widget = screen.getByRole("region", { name: "Views" });
  const getPlace = () => {
    const { left, top, width, height } = widget.element().getBoundingClientRect();
    return [left, top, width, height].map(Math.round);
  };
  await expect.poll(getPlace).toEqual([400, 200, 300, 200]);
  await userEvent.dragAndDrop(widget, view, { sourcePosition: { x: 150, y: 15 }, targetPosition: { x: 400, y: 415 } });
  const [left, top] = getPlace();
  // The view begins at 288, the drop is 400 further right, and the panel was held 150 from its
  // left edge: 288 + 400 - 150 = 538. Its top is 415 - 15 = 400.
  expect([left, top]).toEqual([288 + 400 - 150, 400]);
  const corner = widget.element().querySelector(".nz-bottomRight");
  if (corner) await userEvent.dragAndDrop(corner, view, { targetPosition: { x: 600, y: 650 } });
  // From a top of 400, a corner let go at 650 gives a height of about 250; the bound leaves room
  // for where in the corner it was held.
  await expect.poll(() => getPlace()[3]).toBeGreaterThan(235);
  const { allIds, byId } = layout.getState().floatingWidgets;
  expect(byId[allIds[0]]).toMatchObject({ userSized: true });
  await page.viewport(800, 500);
  await expect.poll(() => widget.element().getBoundingClientRect().bottom).toBeLessThanOrEqual(500);
  await page.viewport(1200, 700);
  // The small window only shifts what is shown: the panel returns to 400, so the place people
  // chose must outlast the smaller size.
  await expect.poll(() => getPlace()[1]).toBe(400);
});

test("a panel that is maximized in one screen isn't in the next", async () => {
  const { setPreviewFeatures } = usePreviewFeaturesStore.getState();
  setPreviewFeatures({ enableMaximizedPanelWidget: true });
  onTestFinished(() => setPreviewFeatures({}));
  const { screen } = await show();
  const getWidth = () => widthOf(screen.getByRole("region", { name: "Right panel" }).element());
  const before = getWidth();
  await screen.getByRole("region", { name: "Right panel" }).getByRole("button", { name: "Maximize" }).click();
  await expect.poll(getWidth).toBe(1200);
  await screen.unmount();
  // The id of the maximized widget is kept in a store of the module, outside the layout, and would
  // survive the unmount unless it is cleared. The second layout is built from the same actions, so
  // a leftover could hit its panel again.
  const next = await show();
  expect(widthOf(next.screen.getByRole("region", { name: "Right panel" }).element())).toBe(before);
});

test("a drag marks text in contents, and none that begins beside them", async () => {
  const screen = await render(
    <ThemeProvider style={{ position: "fixed", inset: 0 }}>
      <NineZone {...createLayout()} widgetContent={<Panel />}>
        <StandardLayout toolSettings={<p>Select</p>} statusBar={<p>Ready</p>}>
          <p>Storey 2</p>
        </StandardLayout>
      </NineZone>
    </ThemeProvider>,
  );
  const content = screen.getByText("Storey 2");
  const drag = async (from: string) => {
    // Text marked by the drag before would otherwise still be there and spoil the next result.
    getSelection()?.empty();
    const options = { sourcePosition: { x: 20, y: 5 }, targetPosition: { x: 300, y: 5 } };
    await userEvent.dragAndDrop(screen.getByText(from), content, options);
    return getSelection()?.toString().trim();
  };
  // The drag begins 20 pixels into the text, so the first letters may be left out and only the end
  // is certain. The other two drags end in the same content, but begin in the bars around it and
  // must mark nothing.
  expect(await drag("Storey 2")).toContain("2");
  expect(await drag("Select")).toBe("");
  expect(await drag("Ready")).toBe("");
});
