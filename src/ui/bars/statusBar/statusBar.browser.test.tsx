/*
 * Tests how the status bar arranges its fields, and which tool instructions are shown. Order and
 * filtering are checked on plain data; failing fields and narrow windows need the bar drawn in a
 * real browser. The layout tests set the size of the window themselves, since a size set by one
 * test can still hold in the next.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { ThemeProvider } from "#ui/kit/theme/ThemeProvider.tsx";
import { ConditionalBooleanValue } from "#ui/stage/items/ConditionalValue.ts";
import { type StatusBarItem, StatusBarSection } from "#ui/stage/items/StatusBarItem.ts";
import { getDisplayableInstructions } from "./fields/displayableInstructions.ts";
import { StatusBarComposer } from "./StatusBarComposer.tsx";
import { combineItems, getCombinedSectionItemPriority, sortItems } from "./statusBarItems.ts";

const { Left, Center, Context, Right } = StatusBarSection;
const createItem = (
  id: string,
  section: StatusBarSection,
  itemPriority: number,
  execute = () => {},
): StatusBarItem => ({
  id,
  section,
  itemPriority,
  label: id,
  execute,
});

test("fields stand by section and priority; the screen's own ones win", () => {
  const own = [createItem("d", Right, 10), createItem("b", Left, 50), createItem("c", Center, 5)];
  // "d" is also among the screen's own items, and "x" has a section that doesn't exist: the first
  // must lose to its namesake, the second must drop out.
  const provided = [createItem("a", Left, 10), createItem("d", Left, 1), createItem("x", "top" as never, 1)];
  const sorted = sortItems(combineItems(own, provided));
  expect(sorted.map(({ id }) => id)).toEqual(["a", "b", "c", "d"]);
  // Each section adds 100,000 times its place from the left: "c" in the center has 1 * 100,000 +
  // 5, and "d" on the right has 3 * 100,000 + 10.
  expect(sorted.map(getCombinedSectionItemPriority)).toEqual([10, 50, 100_005, 300_010]);
});

function Failing(): never {
  throw new Error("No");
}

test("a field that fails leaves the others", async () => {
  // Replaces the handler, so that the expected errors are only counted, and is undone even if the
  // test fails.
  const onFailure = vi.spyOn(UnexpectedErrors, "handle").mockReturnValue();
  onTestFinished(() => onFailure.mockRestore());
  const failing: StatusBarItem = { id: "failing", section: Right, itemPriority: 1, content: <Failing /> };
  // Uses the same throwing function as a condition, so that one item fails while it is drawn and
  // another while its visibility is worked out.
  const isHidden = new ConditionalBooleanValue(Failing, []);
  const items = [failing, { ...createItem("Lamps", Right, 1), isHidden }, createItem("Online", Right, 2)];
  const screen = await render(<StatusBarComposer items={items} />, { wrapper: ThemeProvider });
  await expect.element(screen.getByRole("button", { name: "Online" })).toBeVisible();
  // One call for each of the two failing items.
  expect(onFailure).toHaveBeenCalledTimes(2);
});

test("in a narrow window, the fields next to the prompt go into a box, and work there", async () => {
  await page.viewport(600, 400);
  const execute = vi.fn();
  const prompt = createItem("Click an element, and hold Ctrl to select more than one of them", Left, 1);
  const names = ["Key points", "Selects elements", "Twelve messages", "Twelve changes to send", "Online"];
  const items = names.map((name, i) => createItem(name, i === 0 ? Context : Right, i, execute));
  const screen = await render(<StatusBarComposer items={[prompt, ...items]} />, { wrapper: ThemeProvider });
  await expect.element(screen.getByRole("button", { name: "Online" })).toBeInViewport();
  // A field in the closed box isn't in the bar under its name, so the click further down can only
  // reach the one in the box.
  expect(screen.getByRole("button", { name: "Key points" }).elements()).toHaveLength(0);
  const bar = screen.getByRole("toolbar").element();
  // Content wider than the bar would make scrollWidth the larger of the two.
  expect(bar.scrollWidth).toBeLessThanOrEqual(bar.clientWidth);
  await screen.getByRole("button", { name: "More" }).click();
  await screen.getByRole("button", { name: "Key points" }).click();
  expect(execute).toHaveBeenCalledOnce();
  // With enough room, all fields return to the bar, and the button of the box goes.
  await page.viewport(1400, 400);
  await expect.element(screen.getByRole("button", { name: "More" })).not.toBeInTheDocument();
});

test("a field that grows pushes others into the box", async () => {
  await page.viewport(600, 400);
  const items = ["Key points", "Selects elements", "Online"].map((name, i) => createItem(name, Right, i));
  const screen = await render(<StatusBarComposer items={items} />, { wrapper: ThemeProvider });
  const online = screen.getByRole("button", { name: "Online" });
  await expect.element(online).toBeInViewport();
  // Changes the element directly, without a render by React, so the bar has to notice the new size
  // by itself.
  (online.element() as HTMLElement).style.width = "20rem";
  await expect.element(screen.getByRole("button", { name: "More" })).toBeVisible();
  await expect.element(online).toBeInViewport({ ratio: 0.99 });
});

test.each([
  ["fingers, by their tab", { showTabs: true, selectedTab: 1, showMouse: true, showTouch: true }, "touch both"],
  [
    "the tab of a mouse that isn't there",
    { showTabs: true, selectedTab: 0, showMouse: false, showTouch: true },
    "both",
  ],
  ["without tabs", { showTabs: false, selectedTab: 0, showMouse: true, showTouch: true }, "mouse touch both"],
  ["neither", { showTabs: false, selectedTab: 0, showMouse: false, showTouch: false }, "both"],
])("instructions for %s", (_, { showTabs, selectedTab, showMouse, showTouch }, expected) => {
  // The third instruction names no input method, and so is expected in every case.
  const instructions = [
    { image: 0, text: "mouse", inputMethod: 1 },
    { image: 0, text: "touch", inputMethod: 2 },
    { image: 0, text: "both" },
  ] as const;
  const filter = { showTabs, selectedTab, showMouseInstructions: showMouse, showTouchInstructions: showTouch };
  // For the missing mouse with tab 0, the mouse is off for want of a device and touch is off
  // because its tab isn't selected, which leaves "both".
  const shown = getDisplayableInstructions({ instructions }, filter);
  expect(shown.map(({ text }) => text).join(" ")).toBe(expected);
});
