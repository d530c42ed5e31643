/*
 * Tests toolbars in a browser, as overflow, focus and margins depend on real layout. Most tests
 * build items with createAction, render them with show in a box of a given height, and then act as
 * people do, with pointer and keys. Since the toolbar measures itself and follows events after
 * rendering, many expectations wait until they hold.
 */
import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { defaultMargin } from "#frontend/view/MarginPercent.ts";
import { ThemeProvider } from "#ui/kit/theme/ThemeProvider.tsx";
import { ConditionalBooleanValue, ConditionalStringValue } from "#ui/stage/items/ConditionalValue.ts";
import type { ToolbarActionItem, ToolbarItem } from "#ui/stage/items/ToolbarItem.ts";
import { uiEventDispatcher } from "#ui/stage/sync/UiEventDispatcher.ts";
import { measureToolbars } from "./measureToolbars.ts";
import { Toolbar, type ToolbarProps } from "./Toolbar.tsx";
import { NavigationWidgetComposer, ToolWidgetComposer } from "./ToolbarAreas.tsx";

/**
 * Each call has its own spy, so a test can tell which item ran. The given properties come last and
 * replace the defaults.
 */
const createAction = (id: string, properties: Partial<ToolbarActionItem> = {}): ToolbarActionItem => ({
  id,
  itemPriority: 10,
  label: id,
  icon: "icon-item",
  execute: vi.fn(),
  ...properties,
});

/**
 * The height belongs to the box around the toolbar and limits its length: panels that open to the
 * right make it vertical.
 */
const show = (
  items: readonly ToolbarItem[],
  { height = 600, ...props }: Partial<ToolbarProps> & { height?: number } = {},
) =>
  render(
    <div style={{ height }}>
      <Toolbar items={items} expandsTo="right" aria-label="Tools" {...props} />
    </div>,
    { wrapper: ThemeProvider },
  );

test("what doesn't fit goes into a menu, and runs from there", async () => {
  const items = Array.from({ length: 12 }, (_, i) => createAction(`Tool ${i}`));
  const onItemExecuted = vi.fn();
  // Stands last, so at this height it is in the menu and its panel has to open from there.
  const panel = { id: "c", itemPriority: 10, label: "Colours", panelContent: <p>Red</p> };
  const screen = await show([...items, panel], { height: 200, onItemExecuted });
  await expect.element(screen.getByRole("button", { name: "Tool 0" })).toBeVisible();
  const toolbar = screen.getByRole("toolbar").element();
  expect(toolbar.clientHeight).toBeLessThanOrEqual(200);
  // A toolbar that moved everything into its menu would pass the check of the height alone. This
  // one makes sure that it uses its room.
  expect(toolbar.querySelectorAll("button").length).toBeGreaterThan(3);

  await screen.getByRole("button", { name: "More" }).click();
  await screen.getByRole("menuitem", { name: "Tool 11" }).click();
  expect(items[11].execute).toHaveBeenCalledOnce();
  expect(onItemExecuted).toHaveBeenCalledWith(items[11]);
  // Running an item also closes the menu; otherwise the next click on "More" would not open it
  // anew.
  await expect.element(screen.getByRole("menu")).not.toBeInTheDocument();

  await screen.getByRole("button", { name: "More" }).click();
  await screen.getByRole("menuitem", { name: "Colours" }).click();
  await expect.element(screen.getByText("Red")).toBeVisible();
});

test("an item that fails leaves the others, also in the menu", async () => {
  // Replaces the handler of unexpected errors, as the two broken items are meant to throw.
  const onFailure = vi.spyOn(UnexpectedErrors, "handle").mockReturnValue();
  const isDisabled = new ConditionalBooleanValue(() => {
    throw new Error("No view");
  }, []);
  // One is put first and one last, so that one fails in the bar and the other in the menu.
  const broken = [createAction("Lamp", { isDisabled }), createAction("Torch", { isDisabled })];
  const items = Array.from({ length: 12 }, (_, i) => createAction(`Tool ${i}`));
  const screen = await show([broken[0], ...items, broken[1]], { height: 200 });
  await expect.element(screen.getByRole("button", { name: "Tool 0" })).toBeVisible();
  await screen.getByRole("button", { name: "More" }).click();
  await expect.element(screen.getByRole("menuitem", { name: "Tool 11" })).toBeVisible();
  onFailure.mockRestore();
});

test("it is one stop for the Tab key, and arrow keys go through it", async () => {
  const [first, last] = [createAction("First"), createAction("Last")];
  const screen = await show([first, createAction("Off", { isDisabled: true }), last]);
  // Tab reaches the first button, the arrow key passes over the disabled one, and Enter runs the
  // last.
  await userEvent.keyboard("{Tab}{ArrowDown}{Enter}");
  expect(last.execute).toHaveBeenCalledOnce();
  // From the last button, one more Tab has to leave the whole toolbar and not go to another of its
  // buttons.
  await userEvent.keyboard("{Tab}");
  expect(screen.getByRole("toolbar").element().contains(document.activeElement)).toBe(false);
});

test("a button that was pressed with the pointer leaves the keyboard to the view", async () => {
  const screen = await show([createAction("Measure")]);
  await screen.getByRole("button").click();
  expect(document.activeElement).toBe(document.body);
});

test("labels and states follow the sync events that they name", async () => {
  let camera = false;
  const label = new ConditionalStringValue(() => (camera ? "Turn off" : "Turn on"), ["ViewStateChanged"]);
  const isHidden = new ConditionalBooleanValue(() => !camera, ["ViewStateChanged"]);
  // Names another event than the label does. It must therefore keep its old value below, although
  // the camera is on by then.
  const isActiveCondition = new ConditionalBooleanValue(() => camera, ["Other"]);
  const screen = await show([createAction("Camera", { label, isActiveCondition }), createAction("Lens", { isHidden })]);
  const getNames = () =>
    screen
      .getByRole("button")
      .elements()
      .map((button) => button.getAttribute("aria-label"));
  expect(getNames()).toEqual(["Turn on"]);
  camera = true;
  // Written in odd case on purpose: the ids of sync events match regardless of it.
  uiEventDispatcher.dispatchNow("viewSTATEchanged");
  await vi.waitFor(() => expect(getNames()).toEqual(["Turn off", "Lens"]));
  // Still false, as only "Other" would make the condition be read again.
  expect(screen.getByRole("button", { name: "Turn off" }).element()).toHaveAttribute("aria-pressed", "false");
});

// Lines stand where the group changes from one item to the next: 10 to 20 and 20 to 10 give two.
// If the items were sorted by group first, there would be just one.
test.each([
  ["10 10 20 10", [10, 10, 20, 10], 2],
  ["all alike", [1, 1, 1], 0],
])("a line divides neighbours of other groups: %s", async (_, priorities, count) => {
  await show(priorities.map((groupPriority, i) => createAction(`Tool ${i}`, { groupPriority })));
  await vi.waitFor(() => expect(document.querySelectorAll(".uifw-toolbar-separator")).toHaveLength(count));
});

test("a panel keeps what people have typed in it, and its button is named by its id when nothing else does", async () => {
  const panelContent = <input aria-label="Note" />;
  const screen = await show([{ id: "Notes", itemPriority: 1, panelContent, keepContentsLoaded: true }]);
  const button = screen.getByRole("button", { name: "Notes" });
  // The item names no icon either, so this is the placeholder.
  expect(button.element().querySelector("svg")).not.toBeNull();
  await button.click();
  await screen.getByRole("textbox").fill("Due on Monday");
  await button.click();
  // Looks by role, which passes over hidden elements, so it also holds for content that stays
  // loaded but out of sight.
  await expect.element(screen.getByRole("textbox")).not.toBeInTheDocument();
  await button.click();
  await expect.element(screen.getByRole("textbox")).toHaveValue("Due on Monday");
});

test("with drag interaction a group runs its active tool, and opens when held", async () => {
  // The active one is second, so a group that simply ran its first item would fail.
  const [near, far] = [createAction("Near"), createAction("Far", { isActive: true })];
  const screen = await show([{ id: "g", itemPriority: 1, label: "Measure", items: [near, far] }], {
    useDragInteraction: true,
  });
  const button = screen.getByRole("button", { name: "Measure" });
  await button.click();
  expect(far.execute).toHaveBeenCalledOnce();
  // Holds the pointer down for 700 milliseconds, long enough to open the group.
  await button.click({ delay: 700 });
  await screen.getByRole("menuitem", { name: "Near" }).click();
  expect(near.execute).toHaveBeenCalledOnce();
  // Still once, so holding the button opened the group without running its active tool again.
  expect(far.execute).toHaveBeenCalledOnce();
});

test("the margin of a view leaves no part of it below toolbars", async () => {
  const items = [createAction("A"), createAction("B"), createAction("C")];
  const column = (expandsTo: "left" | "right") => <Toolbar items={items} expandsTo={expandsTo} />;
  // The view doesn't begin at the left edge of the page, so mixing up page and view coordinates
  // would show in the result.
  const screen = await render(
    <div style={{ position: "relative", width: 600, height: 500, marginLeft: 100 }}>
      <section aria-label="View" style={{ position: "absolute", inset: 0 }} />
      <div className="uifw-toolbars">
        <ToolWidgetComposer horizontalToolbar={<Toolbar items={items} />} verticalToolbar={column("right")} />
        <NavigationWidgetComposer hideNavigationAid verticalToolbar={column("left")} />
      </div>
    </div>,
    { wrapper: ThemeProvider },
  );
  // Each of the three toolbars has a C. Measuring waits until all of them are drawn.
  await expect.poll(() => screen.getByRole("button", { name: "C" }).elements().length).toBe(3);
  const view = screen.getByRole("region", { name: "View" }).element();
  const { x, y } = view.getBoundingClientRect();
  const { left, top, right, bottom } = measureToolbars(view as HTMLElement);
  // The margins are fractions of the view, which is 600 by 500. A left margin of 0.1 puts the free
  // part 60 pixels in from x, and the same on the right ends it at x + 540.
  const free = {
    left: x + 600 * left,
    top: y + 500 * top,
    right: x + 600 * (1 - right),
    bottom: y + 500 * (1 - bottom),
  };
  for (const toolbar of screen.getByRole("toolbar").elements()) {
    const covered = toolbar.getBoundingClientRect();
    // A toolbar is clear of the free part when it lies wholly to the left of it, to the right of
    // it or above it.
    expect(covered.right < free.left || covered.left > free.right || covered.bottom < free.top).toBe(true);
  }
  // Margins that covered the whole view would pass the loop, too. At least three quarters of the
  // width must stay free.
  expect(free.right - free.left).toBeGreaterThan(450);
  // A hidden view has no size to take fractions of, so the default margin is expected.
  (view as HTMLElement).hidden = true;
  expect(measureToolbars(view as HTMLElement), "of a hidden view").toEqual(defaultMargin);
});
