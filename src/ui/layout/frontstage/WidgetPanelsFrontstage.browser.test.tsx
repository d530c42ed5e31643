/*
 * Draws a whole screen in a real browser and checks what people would see. Each test calls start,
 * which drops the active screen, defines it anew and renders it, so a second start in one test
 * acts like a reload that finds the layout saved before. startApp brings in a widget from an items
 * provider afterwards. The tests then dispatch actions, click or resize the window, and mostly
 * wait for the outcome, since reading, saving and drawing take time.
 */
import { useState } from "react";
import { afterEach, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { Logger } from "#core/logging/Logger.ts";
import { Button } from "#ui/kit/input/Button.tsx";
import { DropdownMenu } from "#ui/kit/overlay/DropdownMenu.tsx";
import { MenuItem } from "#ui/kit/overlay/MenuItem.tsx";
import { ThemeProvider } from "#ui/kit/theme/ThemeProvider.tsx";
import { type PreviewFeatures, PreviewFeaturesProvider } from "#ui/layout/previewFeatures.ts";
import { childWindows } from "#ui/layout/windows/ChildWindowManager.ts";
import { ContentGroup } from "#ui/stage/content/ContentGroup.ts";
import { StandardContentLayouts } from "#ui/stage/content/ContentLayoutDef.ts";
import { InternalFrontstageManager } from "#ui/stage/frontstage/InternalFrontstageManager.ts";
import { setStageWindows } from "#ui/stage/frontstage/stageWindows.ts";
import { UiItemsManager } from "#ui/stage/items/UiItemsManager.ts";
import { StagePanelLocation } from "#ui/stage/StagePanelLocation.ts";
import { WidgetState } from "#ui/stage/WidgetState.ts";
import { WidgetPanelsFrontstage } from "./WidgetPanelsFrontstage.tsx";

// The manager, the items providers and localStorage outlive a test, so what one leaves behind
// would show up in the next.
afterEach(async () => {
  vi.restoreAllMocks();
  UiItemsManager.unregister("inspections");
  await InternalFrontstageManager.setActiveFrontstageDef(undefined);
  InternalFrontstageManager.terminate();
  localStorage.clear();
});

/** Shows the screen as after a new start: with a tree at the left and properties at the right. */
async function start(features?: PreviewFeatures) {
  // Set each time, because a test may have made the window smaller.
  await page.viewport(1200, 700);
  // Forgets the layout in memory, so that the next one has to come from localStorage. That storage
  // is left alone here: a test with several starts depends on it.
  await InternalFrontstageManager.setActiveFrontstageDef(undefined);
  InternalFrontstageManager.terminate();
  InternalFrontstageManager.addFrontstage({
    id: "review",
    version: 1,
    contentGroup: new ContentGroup({
      id: "review",
      layout: StandardContentLayouts.singleView,
      contents: [{ id: "view", classId: "", content: "View" }],
    }),
    leftPanel: { size: 300, sections: { start: [{ id: "tree", label: "Tree", content: "Walls" }] } },
    rightPanel: { size: 300, sections: { start: [{ id: "properties", label: "Properties", content: "Thickness" }] } },
  });
  await InternalFrontstageManager.setActiveFrontstage("review");
  // Fixed to the edges of the page, so that positions in the layout can be compared with client
  // rectangles.
  const screen = await render(
    <ThemeProvider style={{ position: "fixed", inset: 0 }}>
      <PreviewFeaturesProvider features={features}>
        <WidgetPanelsFrontstage />
      </PreviewFeaturesProvider>
    </ThemeProvider>,
  );
  // The layout is read asynchronously, and before that the default one without tabs shows. Once
  // Tree is visible, tests may look at the tabs without waiting.
  await expect.element(screen.getByRole("tab", { name: "Tree" })).toBeVisible();
  const frontstageDef = InternalFrontstageManager.activeFrontstageDef;
  if (!frontstageDef) throw new Error("No screen is shown");
  return { screen, frontstageDef };
}

/** An app with one panel. */
function startApp(content: React.ReactNode = "Due on Monday"): void {
  // Names only the panel, and the tests expect Notes beside Tree, in the same tab list.
  const layouts = { standard: { location: StagePanelLocation.Left } };
  UiItemsManager.register({
    id: "inspections",
    getWidgets: () => [{ id: "notes", label: "Notes", content, layouts }],
  });
  // As the frontstage manager does in a running app.
  InternalFrontstageManager.activeFrontstageDef?.updateWidgetDefs();
}

/**
 * Keeps its text in component state, which is lost if the component is mounted anew. The text thus
 * proves that a move between windows keeps the same instance.
 */
function Note() {
  const [text, setText] = useState("");
  return (
    <>
      <textarea value={text} onChange={({ target }) => setText(target.value)} />
      <DropdownMenu menuItems={<MenuItem>Send</MenuItem>}>
        <Button>More</Button>
      </DropdownMenu>
    </>
  );
}

/**
 * Throws while it is rendered, which is the kind of error that a React error boundary can catch.
 */
function Broken(): never {
  throw new Error("The lamp broke");
}

/**
 * Gives one string for each tab list, in the order of the document: Tree and Notes in one list and
 * Properties in another give ["Tree,Notes", "Properties"].
 */
const listTabs = () =>
  Array.from(document.querySelectorAll("[role=tablist]"), (list) =>
    Array.from(list.querySelectorAll("[role=tab]"), ({ textContent }) => textContent).join(),
  );

test("people find the panels as they left them, also that of an app that starts late or was away", async () => {
  const first = await start();
  startApp();
  await vi.waitFor(() => expect(listTabs()).toEqual(["Tree,Notes", "Properties"]));
  // Moves Notes away from its default place at the left, so that finding it at the right later can
  // only come from the saved layout.
  first.frontstageDef.dispatch({
    type: "WIDGET_TAB_MOVE",
    id: "notes",
    target: { type: "section", side: "right", sectionIndex: 1, newWidgetId: "below" },
  });
  await vi.waitFor(() => expect(listTabs()).toEqual(["Tree", "Properties", "Notes"]));
  await first.screen.unmount();

  UiItemsManager.unregister("inspections");
  const without = await start();
  expect(listTabs()).toEqual(["Tree", "Properties"]);
  // Changes the layout while the app is away. The place of Notes has to outlast such a session
  // too.
  without.frontstageDef.dispatch({ type: "PANEL_SET_SIZE", side: "left", size: 300 });
  await without.screen.unmount();

  const { frontstageDef } = await start();
  startApp();
  await vi.waitFor(() => expect(listTabs()).toEqual(["Tree", "Properties", "Notes"]));

  frontstageDef.dispatch({ type: "WIDGET_TAB_HIDE", id: "properties" });
  const changed: string[] = [];
  const stop = InternalFrontstageManager.onWidgetStateChangedEvent.addListener(({ widgetDef }) =>
    changed.push(widgetDef.id),
  );
  // The listener is there only during this call, so the change of Properties has to be reported
  // before restoreLayout returns.
  frontstageDef.restoreLayout();
  stop();
  // Restoring goes by the definitions, not by what people did: Properties is no longer hidden, and
  // Notes is back at the left beside Tree.
  await vi.waitFor(() => expect(listTabs()).toEqual(["Tree,Notes", "Properties"]));
  expect(changed, "whoever follows the widgets hears of it").toContain("properties");
});

test("a panel goes into a window with what people have typed, menus open there, and it comes back when that is closed", async () => {
  // Lets the stage open real child windows; the last line of the test takes them away again.
  setStageWindows(childWindows);
  // Bound before the spy replaces window.open, or else the mock would call itself without end.
  const openNatively = window.open.bind(window);
  // The test's server has the page elsewhere.
  vi.spyOn(window, "open").mockImplementation((path, ...rest) => openNatively(`/src/product/public${path}`, ...rest));
  const { screen, frontstageDef } = await start();
  startApp(<Note />);
  await screen.getByRole("tab", { name: "Notes" }).click();
  await screen.getByRole("textbox").fill("Lamp 3 is out");
  frontstageDef.popoutWidget("notes");
  const popout = frontstageDef.nineZoneState?.popoutWidgets.allIds[0] ?? "";
  const view = childWindows.find(popout)?.window;
  // Searches the document of the child window and waits, since the content gets there some time
  // after the window opens.
  const find = <T extends Element>(selector: string) => vi.waitUntil(() => view?.document.querySelector<T>(selector));
  expect((await find<HTMLTextAreaElement>("textarea")).value).toBe("Lamp 3 is out");
  expect(view?.document.title).toBe("Notes");
  (await find<HTMLElement>("button[aria-haspopup=menu]")).click();
  const item = await find<HTMLElement>("[role=menuitem]");
  // The menu has to take the focus in the window where it was opened, and the main page must not
  // have one.
  await vi.waitUntil(() => view?.document.activeElement === item);
  expect(document.querySelector("[role=menu]")).toBeNull();

  view?.close();
  await expect.element(screen.getByRole("textbox")).toHaveValue("Lamp 3 is out");
  expect(frontstageDef.nineZoneState?.popoutWidgets.allIds).toEqual([]);
  expect(document.querySelector("[role=menu]")).toBeNull();

  // This time the window closes at once, without waiting for its content to arrive. The tab has to
  // come back all the same.
  frontstageDef.popoutWidget("notes");
  childWindows.find(frontstageDef.nineZoneState?.popoutWidgets.allIds[0] ?? "")?.window.close();
  await expect.element(screen.getByRole("tab", { name: "Notes" })).toBeVisible();
  setStageWindows(undefined);
});

test("a damaged layout is dropped", async () => {
  const first = await start();
  first.frontstageDef.dispatch({ type: "WIDGET_TAB_HIDE", id: "properties" });
  await first.screen.unmount();
  // The storage was emptied after the test before, so the first key is taken to be that of the
  // layout.
  const [key] = Object.keys(localStorage);
  const saved = JSON.parse(localStorage.getItem(key) ?? "");
  // Names a tab that the layout doesn't have. readLayout then logs a warning and returns
  // undefined, and the first layout is built.
  saved.nineZone.widgets.leftStart.tabs = ["gone"];
  localStorage.setItem(key, JSON.stringify(saved));
  const warn = vi.spyOn(Logger, "logWarning").mockReturnValue();
  await start();
  // Properties was hidden in the saved layout, so its tab shows that nothing of that layout was
  // used.
  expect(listTabs()).toEqual(["Tree", "Properties"]);
  expect(warn).toHaveBeenCalledOnce();
});

test("a panel that fails harms only itself", async () => {
  // React reports caught render errors to the console, which would clutter the output of the test.
  vi.spyOn(console, "error").mockReturnValue();
  const { screen } = await start();
  startApp(<Broken />);
  await screen.getByRole("tab", { name: "Notes" }).click();
  await expect.element(screen.getByRole("alert")).toMatchTextContent("This panel has failed");
  // Checks both neighbours: the panel at the other side, and the tab that shares a widget with the
  // broken one.
  await expect.element(screen.getByText("Thickness")).toBeVisible();
  await screen.getByRole("tab", { name: "Tree" }).click();
  await expect.element(screen.getByText("Walls")).toBeVisible();
});

test("in a small window, one panel opens over the content, also when something else asks for it", async () => {
  const { screen, frontstageDef } = await start();
  const tree = frontstageDef.findWidgetDef("tree");
  // Hidden first, so that Open is a real change later, made by code and not by a click.
  tree?.setWidgetState(WidgetState.Hidden);
  await page.viewport(800, 500);
  await expect.element(screen.getByRole("tab")).not.toBeInTheDocument();
  tree?.setWidgetState(WidgetState.Open);
  await expect.element(screen.getByRole("tab", { name: "Tree" })).toBeVisible();
  // Only one panel is open at a time at this size, so Properties replaces Tree below.
  expect(listTabs()).toEqual(["Tree"]);
  await screen.getByRole("button", { name: "Properties" }).click();
  await expect.poll(listTabs).toEqual(["Properties"]);
});

test("an app learns where a floating panel is drawn, which is as large as its content", async () => {
  const { screen, frontstageDef } = await start();
  frontstageDef.floatWidget("tree", { x: 500, y: 200 });
  const widget = screen.getByRole("region", { name: "Tree" });
  // The position passed to floatWidget has to be where the widget is drawn, so x 500 means a left
  // edge of 500.
  await vi.waitFor(() => expect(widget.element().getBoundingClientRect().left).toBe(500));
  const { left, top, right, bottom } = widget.element().getBoundingClientRect();
  const id = frontstageDef.nineZoneState?.floatingWidgets.allIds[0];
  expect(frontstageDef.getFloatingWidgetContainerBounds(id)).toEqual({ left, top, right, bottom });
});

test("people choose how far the panel at the bottom reaches, where an app lets them", async () => {
  const { screen, frontstageDef } = await start({ horizontalPanelAlignment: true });
  const target = { type: "panel", side: "bottom", newWidgetId: "below" } as const;
  frontstageDef.dispatch({ type: "WIDGET_TAB_MOVE", id: "properties", target });
  const panel = screen.getByRole("region", { name: "Bottom panel" });
  const getLeft = () => panel.element().getBoundingClientRect().left;
  // The bottom panel first reaches under the left one, so it starts at 0. With Centre it starts
  // where the left panel ends, which is 300 wide.
  await vi.waitFor(() => expect(getLeft()).toBe(0));
  await panel.getByRole("button", { name: "Align" }).click();
  await screen.getByRole("menuitemcheckbox", { name: "Centre" }).click();
  await vi.waitFor(() => expect(getLeft()).toBe(300));
});
