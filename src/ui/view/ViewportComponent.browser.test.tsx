/*
 * Runs ViewportComponent in a real browser beside a second viewport that stays open for the whole
 * run. The tests go through `show`, which mounts the component hidden, gives it a size and waits
 * for its viewport, or render it directly when a menu has to stand next to it. They then drive it
 * through the shared ViewportComponentEvents or by rerendering with another view or theme. Because
 * those events and VarnixApp are global, each test that adds listeners removes them again.
 */
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { Environment } from "#common/display/Environment.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { showBoxes } from "#frontend/tools/testing/showBoxes.ts";
import { SpatialViewState } from "#frontend/view/SpatialViewState.ts";
import { StandardView, StandardViewId } from "#frontend/view/StandardView.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { Popover } from "#ui/kit/overlay/Popover.tsx";
import { ThemeProvider } from "#ui/kit/theme/ThemeProvider.tsx";
import { Face } from "./cube/Face.ts";
import { getPaperSurroundings } from "./getThemedSurroundings.ts";
import { ViewportComponent } from "./ViewportComponent.tsx";
import { ViewportComponentEvents } from "./ViewportComponentEvents.ts";

let first: Awaited<ReturnType<typeof showBoxes>>;
beforeAll(async () => {
  first = await showBoxes({ "0x21": [0, 0, 0], "0x22": [20, 0, 0] });
});
afterAll(() => first.close());

/**
 * Called once per test, so the component is never handed the view state object that the first
 * viewport is showing.
 */
const cloneView = () => first.viewport.view.clone() as SpatialViewState;
const front = StandardView.getStandardRotation(StandardViewId.Front);
const right = StandardView.getStandardRotation(StandardViewId.Right);

/** Shows a view, and waits for its viewport. */
async function show(viewState: SpatialViewState, theme: "light" | "dark" = "light") {
  // An object rather than a plain value, because the ref callback writes to it later: the viewport
  // when it opens, and null after it has closed.
  const current: { viewport: ScreenViewport | null } = { viewport: null };
  const create = (shown: SpatialViewState, shownTheme: "light" | "dark", isHidden = false) => (
    <ThemeProvider theme={shownTheme} style={{ width: 300, height: 200, display: isHidden ? "none" : "block" }}>
      <ViewportComponent
        varnix={shown.varnix}
        viewState={shown}
        viewportRef={(viewport) => {
          current.viewport = viewport;
        }}
      />
    </ThemeProvider>
  );
  // With `display: none` the element's client size is 0 by 0, so the component waits with its
  // ResizeObserver and creates nothing yet.
  const screen = await render(create(viewState, theme, true));
  expect(current.viewport, "while it has no size").toBeNull();
  // Called without arguments it keeps the view and theme and merely makes the element visible,
  // which is what lets the viewport open.
  const update = (shown = viewState, shownTheme = theme) => screen.rerender(create(shown, shownTheme));
  await update();
  const viewport = await vi.waitUntil(() => current.viewport, { timeout: 20_000 });
  return { viewport, current, update, unmount: screen.unmount };
}

test("the selected viewport turns with the cube, about one point, and a gesture is one step back", async () => {
  const { viewport, unmount } = await show(cloneView());
  const before = first.viewport.rotation.clone();
  const start = viewport.rotation.clone();
  const fixed = viewport.view.getTargetPoint();
  const seen = viewport.worldToView(fixed);
  // Angle 0 asks for right, 1 for front, and so on up to 19, which asks for front. None of the
  // twenty is marked as complete.
  for (let angle = 0; angle < 20; angle++) ViewportComponentEvents.setCubeMatrix(angle % 2 ? front : right, 0, false);
  ViewportComponentEvents.setCubeMatrix(front, Face.Front, true);
  expect(viewport.rotation.isAlmostEqual(front)).toBe(true);
  expect(viewport.worldToView(fixed).distanceXY(seen)).toBeLessThan(1);
  expect(first.viewport.rotation.isAlmostEqual(before), "the viewport that isn't selected").toBe(true);
  // One undo must take back all twenty-one changes: the view is at its start again and nothing is
  // left to undo.
  viewport.doUndo();
  expect([viewport.rotation.isAlmostEqual(start), viewport.isUndoPossible]).toEqual([true, false]);
  await unmount();
  expect([viewport.isDisposed, VarnixApp.viewManager.hasViewport(viewport)]).toEqual([true, false]);
  expect(ViewportComponentEvents.onCubeRotationChangeEvent.numberOfListeners).toBe(0);
});

test("another view of the model is shown by the same viewport, and told after it has turned", async () => {
  const view = cloneView();
  const { viewport, current, update } = await show(view);
  // The connection stays the same and the id differs, so the component calls changeView on its
  // open viewport instead of creating another.
  const next = SpatialViewState.createFromProps(
    { ...view.toProps(), viewDefinitionProps: { ...view.toJSON(), id: "0x77" } },
    view.varnix,
  );
  // Both listeners write to one list, so that the order of the two events can be checked.
  const events: unknown[] = [];
  const removers = [
    ViewportComponentEvents.onViewRotationChangeEvent.addListener(() => events.push("turned")),
    ViewportComponentEvents.onViewIdChangedEvent.addListener(({ oldId, newId }) => events.push([oldId, newId])),
  ];
  await update(next);
  await vi.waitFor(() => expect(events).toContainEqual([view.id, "0x77"]));
  expect(events[0]).toBe("turned");
  expect([current.viewport === viewport, viewport.view === next]).toEqual([true, true]);
  for (const remove of removers) remove();
});

test("a pale sky is dark in the dark theme alone", async () => {
  const view = cloneView();
  const style = view.getDisplayStyle3d();
  Object.assign(style, getPaperSurroundings(Environment.defaults));
  // Read back after the assignment, since the last check compares by identity: leaving the dark
  // theme must put this very object back.
  const saved = style.environment;
  const { update } = await show(view, "dark");
  expect(style.environment.sky.gradient.skyColor.toHSL().l).toBeLessThan(0.3);
  await update(view, "light");
  expect(style.environment).toBe(saved);
});

test("a press that closes a menu does nothing in the view", async () => {
  const viewState = cloneView();
  const screen = await render(
    <ThemeProvider theme="light" style={{ position: "absolute", top: 250, width: 300, height: 250 }}>
      <Popover content="Values">
        <button type="button">Filter</button>
      </Popover>
      <ViewportComponent varnix={viewState.varnix} viewState={viewState} data-testid="view" />
    </ThemeProvider>,
  );
  const view = screen.getByTestId("view");
  let count = 0;
  // The component cancels the closing pointerdown, and browsers then send no mousedown for that
  // press. Counting mousedown therefore shows what reaches the tools.
  view.element().addEventListener("mousedown", () => count++);
  await screen.getByRole("button", { name: "Filter" }).click();
  await expect.element(screen.getByRole("dialog")).toBeVisible();
  const press = () => view.click({ position: { x: 250, y: 190 } });
  await press();
  await expect.element(screen.getByRole("dialog")).not.toBeInTheDocument();
  expect(count).toBe(0);
  // With the menu gone the same press does arrive, which proves that the zero before was not due
  // to a deaf listener.
  await press();
  expect(count).toBe(1);
});
