/*
 * Drives the selection tool in a real viewport through mouse and touch events and compares the IDs
 * that end up selected. The tests share one viewport with three boxes in a row, so `beforeEach`
 * puts method, mode and selection back, and each test may rely on starting with nothing selected.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { ManipulatorToolEvent } from "#frontend/tools/ToolStack.ts";
import { clickView, sendMouse } from "#frontend/tools/testing/mouse.ts";
import { showBoxes } from "#frontend/tools/testing/showBoxes.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";
import { SelectionMethod } from "./areaSearch.ts";
import { SelectionMode, SelectionTool } from "./SelectionTool.ts";

/**
 * In ascending order, like the result of `getSelected`, so slices of this can be expected
 * directly.
 */
const ids = ["0x21", "0x22", "0x23"];
let viewport: ScreenViewport;
let close: () => Promise<void>;

beforeAll(async () => {
  // The boxes begin 20 apart: x = 5, 25 and 45 hit one each, and x = 15 lies in the gap between
  // the first two.
  ({ viewport, close } = await showBoxes({ "0x21": [0, 0, 0], "0x22": [20, 0, 0], "0x23": [40, 0, 0] }));
  await vi.waitUntil(() => VarnixApp.toolAdmin.activeTool?.toolId === "Select", { timeout: 20_000 });
});
afterAll(() => close());

const getTool = () => {
  const { activeTool } = VarnixApp.toolAdmin;
  if (activeTool instanceof SelectionTool) return activeTool;
  throw new Error("Another tool is active");
};

async function choose(method: SelectionMethod, mode: SelectionMode): Promise<void> {
  await getTool().applyToolSettingPropertyChange({ propertyName: "selectionMethod", value: { value: method } });
  await getTool().applyToolSettingPropertyChange({ propertyName: "selectionMode", value: { value: mode } });
}

/** In metres from above. */
const at = (x: number, y: number) => viewport.worldToView({ x, y, z: 10 });

const click = (x: number, y: number, init?: MouseEventInit) => clickView(viewport, at(x, y), init);

async function drag(from: XAndY, to: XAndY, button = 0): Promise<void> {
  // `button` is an index and `buttons` a bit mask: the left button is 0 and 1, the right one 2 and
  // 2.
  const buttons = button === 2 ? 2 : 1;
  await sendMouse(viewport, "mousedown", from, { button, buttons });
  // Shorter presses are clicks.
  await new Promise((resolve) => setTimeout(resolve, 80));
  await sendMouse(viewport, "mousemove", { x: (from.x + to.x) / 2, y: (from.y + to.y) / 2 }, { buttons });
  await sendMouse(viewport, "mousemove", to, { buttons });
  await sendMouse(viewport, "mouseup", to, { button });
}

const getSelected = () => [...viewport.varnix.selectionSet.elements].toSorted();

beforeEach(async () => {
  await choose(SelectionMethod.Pick, SelectionMode.Replace);
  viewport.varnix.selectionSet.emptyAll();
});

test("adds and removes, until nothing is left to remove", async () => {
  await choose(SelectionMethod.Pick, SelectionMode.Add);
  await click(5, 5);
  await click(25, 5);
  await click(15, 5);
  expect(getSelected(), "a click on nothing keeps the selection").toEqual(ids.slice(0, 2));
  await choose(SelectionMethod.Pick, SelectionMode.Remove);
  // This box isn't selected, so in this mode the tool passes over it and the selection stays as it
  // is.
  await click(45, 5);
  await click(5, 5);
  expect(getSelected()).toEqual([ids[1]]);
  // What tools draw, such as the handles of a cut, is nothing that people could remove.
  viewport.varnix.selectionSet.add("0xffffff0000000001");
  // Takes the last real element away. Only the decoration's ID is left, which doesn't count, so
  // the tool goes back to replacing and saves that too.
  await click(25, 5);
  expect(getTool().selectionMode).toBe(SelectionMode.Replace);
  const saved = VarnixApp.toolAdmin.toolSettingsState.getInitialToolSettingValue("Select", "selectionMode");
  expect(saved?.value).toBe(SelectionMode.Replace);
});

test("a line takes what it crosses, by two clicks or a drag with the right button", async () => {
  // With the method still at picking, the right button draws a line.
  await drag(at(5, 5), at(25, 5), 2);
  expect(getSelected()).toEqual(ids.slice(0, 2));
  await choose(SelectionMethod.Line, SelectionMode.Replace);
  // The line falls from y = 12 to 2 over 20 in x: it is at 8 where x = 30 and at 3 where x = 40,
  // so it meets the last two boxes.
  await click(22, 12);
  await click(42, 2);
  expect(getSelected()).toEqual(ids.slice(1));
});

test("a click with the right button asks for a menu of what is selected, or of what it selects", async () => {
  const selected: string[][] = [];
  const remove = SelectionTool.onMenuWanted.addListener(() => selected.push(getSelected()));
  // Hits nothing while nothing is selected, so no menu is asked for.
  await click(15, 5, { button: 2 });
  await click(5, 5, { button: 2 });
  await click(25, 5, { ctrlKey: true });
  // Already selected, so the menu is for both elements.
  await click(5, 5, { button: 2 });
  // Replaces the selection by the last two elements, without a menu. The click after it is
  // therefore on an unselected element and selects that alone.
  await drag(at(25, 5), at(45, 5), 2);
  await click(5, 5, { button: 2 });
  remove();
  expect(selected).toEqual([[ids[0]], ids.slice(0, 2), [ids[0]]]);
});

test("a box by two clicks, which the right button gives up", async () => {
  await choose(SelectionMethod.Box, SelectionMode.Replace);
  await click(-2, 12);
  await click(12, -2);
  expect(getSelected()).toEqual([ids[0]]);
  await click(18, 12, { ctrlKey: true });
  // Gives up the box begun at x = 18. Otherwise the next click would end that box instead of
  // beginning another.
  await sendMouse(viewport, "mousedown", at(30, 5), { button: 2, buttons: 2 });
  await sendMouse(viewport, "mouseup", at(30, 5), { button: 2 });
  await click(38, 12, { ctrlKey: true });
  await click(52, -2, { ctrlKey: true });
  expect(getSelected()).toEqual([ids[0], ids[2]]);
});

test("only clicks want the handles of what is selected", async () => {
  const events: ManipulatorToolEvent[] = [];
  const remove = VarnixApp.toolAdmin.manipulatorToolEvent.addListener((_, event) => events.push(event));
  await choose(SelectionMethod.Line, SelectionMode.Replace);
  await choose(SelectionMethod.Box, SelectionMode.Replace);
  await choose(SelectionMethod.Pick, SelectionMode.Replace);
  remove();
  // Going from line to box raises nothing, as neither has handles.
  expect(events).toEqual([ManipulatorToolEvent.Stop, ManipulatorToolEvent.Start]);
});

test("a finger draws a box where people have asked for one, and turns the view otherwise", async () => {
  const target = viewport.canvas;
  const touch = async (type: string, { x, y }: XAndY) => {
    const changedTouches = [new Touch({ identifier: 0, target, clientX: x, clientY: y })];
    // A lifted finger is no longer among the touches, only among the changed ones.
    const targetTouches = type === "touchend" ? [] : changedTouches;
    const init = { bubbles: true, cancelable: true, touches: targetTouches, targetTouches, changedTouches };
    target.dispatchEvent(new TouchEvent(type, init));
    await VarnixApp.toolAdmin.processEvent();
  };
  const swipe = async () => {
    const [from, to] = [at(-2, 12), at(12, -2)];
    await touch("touchstart", from);
    await touch("touchmove", { x: (from.x + to.x) / 2, y: (from.y + to.y) / 2 });
    await touch("touchmove", to);
    await touch("touchend", to);
  };
  await choose(SelectionMethod.Box, SelectionMode.Replace);
  await swipe();
  expect(getSelected()).toEqual([ids[0]]);
  await choose(SelectionMethod.Pick, SelectionMode.Replace);
  const before = viewport.rotation.clone();
  await swipe();
  expect(viewport.rotation.isAlmostEqual(before)).toBe(false);
  expect(getSelected()).toEqual([ids[0]]);
});
