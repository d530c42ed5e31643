/*
 * Drives the tools that clip a view with mouse events in a viewport, and checks the planes of the
 * clip, the tile trees shown and what can be picked. All tests share the one viewport that
 * `beforeAll` opens, so a test that is followed by another clears its clip at the end. `cut`
 * places planes through the tool, `getCuts` reads them back as coordinates, and `pick` tells which
 * body is left at a point. Moves and scenes take time, so steps wait for a result before the next
 * one builds on it.
 */
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { ClipStyle } from "#common/display/ClipStyle.ts";
import { expectDefined } from "#core/expectDefined.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { LocateResponse } from "#frontend/tools/input/LocateResponse.ts";
import { InputSource } from "#frontend/tools/input/QoButtonEvent.ts";
import { clickView, sendMouse } from "#frontend/tools/testing/mouse.ts";
import { showBoxes } from "#frontend/tools/testing/showBoxes.ts";
import { ContextRotationId } from "#frontend/tools/trivec/TrivecHintBuilder.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { ClipVector } from "#geometry/clip/ClipVector.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Range1d } from "#geometry/foundation/Range1d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { ViewClipDecoration } from "./ViewClipDecoration.ts";
import { ViewClipTool } from "./ViewClipTool.ts";

let viewport: ScreenViewport;
let close: () => Promise<void>;

beforeAll(async () => {
  // The keys are the ids that `pick` returns for the boxes.
  ({ viewport, close } = await showBoxes({ "0x21": [0, 0, 0], "0x22": [20, 0, 0] }));
  await vi.waitUntil(() => VarnixApp.toolAdmin.activeTool?.toolId === "Select", { timeout: 20_000 });
});
afterAll(() => close());

/**
 * Uses the same height as `pick`, so that clicks, drags and picks at equal x and y mean the same
 * spot.
 */
const seeAt = (x: number, y: number) => viewport.worldToView({ x, y, z: 10 });

/**
 * Adds one plane to the clip of the view. A second call keeps the first plane, which is how tests
 * get two cuts.
 */
async function cut(orientation: ContextRotationId, x: number, y: number): Promise<void> {
  await VarnixApp.tools.run("ViewClip.ByPlane");
  await VarnixApp.toolAdmin.activeTool?.applyToolSettingPropertyChange({
    propertyName: "orientation",
    value: { value: orientation },
  });
  // The orientation has to be set by now, as this click places the plane.
  await clickView(viewport, seeAt(x, y));
  await vi.waitUntil(() => VarnixApp.toolAdmin.activeTool?.toolId === "Select");
}

/** Returns the x and y at which the planes cut, in their order. */
function getCuts(): number[] {
  const clip = viewport.view.getViewClip();
  const planes = clip instanceof ClipVector ? ViewClipTool.isSingleConvexClipPlaneSet(clip)?.planes : undefined;
  // A plane holds the points where normal · point = distance. With a normal along x or y, the sum
  // of both parts is 1 or -1, which undoes the sign: normal (-1, 0, 0) with distance -25 gives 25.
  // A plane across z would divide by zero.
  return (planes ?? []).map((plane) => plane.distance / (plane.normalX() + plane.normalY()));
}

/** Whether what is shown was made for the clip, with faces where it cuts. */
function isClosed(): boolean {
  // A tree that isn't there yet has an empty id here and counts as not closed.
  return [...viewport.view.getTileTreeRefs()].every(({ treeOwner }) => /[-_]S:/.test(treeOwner.tileTree?.id ?? ""));
}

async function pick(x: number, y: number): Promise<string | undefined> {
  const point = Point3d.create(x, y, 10);
  const hit = await VarnixApp.locateManager.doLocate(new LocateResponse(), true, point, viewport, InputSource.Mouse);
  return hit?.sourceId;
}

test("cuts by planes whose arrows follow the hand, and shows all again", async () => {
  // The first cut counts by its x alone, the second by its y, so `getCuts` gives 25 and then 8.
  await cut(ContextRotationId.Right, 25, 5);
  await cut(ContextRotationId.Back, 25, 8);
  const [right, back] = getCuts();
  // The mouse only knows whole pixels.
  expect([right, back].map(Math.round)).toEqual([25, 8]);
  await viewport.waitForSceneCompletion();
  // What stays has x below 25 and y below 8. The second point lies beyond the first cut, the third
  // beyond the second.
  expect([await pick(22, 4), await pick(28, 1), await pick(22, 9)]).toEqual(["0x22", undefined, undefined]);
  expect(isClosed()).toBe(true);
  const getPrompt = () => VarnixApp.notifications.toolAssistance?.mainInstruction.text;
  await vi.waitUntil(() => getPrompt() === "ViewClip.Handles.Choose");

  // Along the arrow that leads to the right from the middle of the first cut.
  const grip = { x: seeAt(right, 4).x + 15, y: seeAt(right, back / 2).y };
  // Both keep the 15 pixels between plane and pointer, so that the plane itself goes to about 20
  // and then 15.
  const [halfway, end] = [seeAt(right - 5, 4), seeAt(right - 10, 4)].map(({ x }) => ({ x: x + 15, y: grip.y }));
  await sendMouse(viewport, "mousemove", grip);
  await sendMouse(viewport, "mousedown", grip);
  // Sends the move again until the cut follows. Halfway is 5 from the start, which passes the
  // limit of 4.
  await vi.waitUntil(async () => {
    await sendMouse(viewport, "mousemove", halfway, { buttons: 1 });
    return getCuts()[0] < right - 4;
  });
  expect(isClosed(), "while it moves").toBe(false);
  await sendMouse(viewport, "mouseup", end);
  expect(getCuts()[0]).toBeCloseTo(right - 10, 0);
  // Exactly equal, as dragging one plane must not touch the other.
  expect(getCuts()[1]).toBe(back);

  // A click takes the arrow, too; the right button puts it back.
  const before = getCuts();
  await viewport.waitForSceneCompletion();
  // The arrow has moved along with its plane, so it is now found at `end`.
  await clickView(viewport, end);
  // No button is held here: after a click, the plane follows the bare pointer, back by about 10.
  await sendMouse(viewport, "mousemove", grip);
  expect(getCuts()[0]).toBeGreaterThan(before[0] + 5);
  await clickView(viewport, grip, { button: 2 });
  expect(getCuts()).toEqual(before);

  await VarnixApp.tools.run("ViewClip.Clear");
  expect(viewport.view.getViewClip()).toBeUndefined();
  expect(getPrompt()).toBe("tools.Select.Prompts.IdentifyElement");
  await viewport.waitForSceneCompletion();
  expect(await pick(28, 1)).toBe("0x22");
  // None of the clicks on arrows may have reached the Select tool and selected a box.
  expect(viewport.varnix.selectionSet.size).toBe(0);
  expect(await VarnixApp.tools.run("ViewClip.Clear"), "without a clip").toBe(false);

  ViewClipTool.doClipToRange(viewport, new Range3d(-1, -1, -1, 40, 11, 5));
  // Created and cleared without a pause between, so whatever the decoration starts late must not
  // replace the prompt of the Select tool.
  ViewClipDecoration.create(viewport);
  ViewClipDecoration.clear();
  ViewClipTool.doClipClear(viewport);
  await viewport.waitForSceneCompletion();
  expect(getPrompt(), "removed at once").toBe("tools.Select.Prompts.IdentifyElement");
});

test("an arrow stands where people see its side", async () => {
  await cut(ContextRotationId.Right, 25, 5);
  const before = viewport.getFrustum();
  // The middle of the side is far below.
  viewport.zoom({ x: 25, y: 9, z: 10 }, 0.05);
  await viewport.waitForSceneCompletion();
  const { width, height } = viewport.viewRect;
  const start = getCuts()[0];
  // Halfway between the upper end of the side, or the edge of the view if that end lies outside,
  // and the lower edge. With a height of 600 and the end at 100, this is 350; with the end at -50,
  // it is 300.
  const grip = { x: seeAt(start, 9).x + 15, y: (height + Math.max(0, seeAt(start, 10).y)) / 2 };
  await sendMouse(viewport, "mousemove", grip);
  await sendMouse(viewport, "mousedown", grip);
  await vi.waitUntil(async () => {
    await sendMouse(viewport, "mousemove", { x: grip.x + width / 4, y: grip.y }, { buttons: 1 });
    return getCuts()[0] > start;
  });
  await sendMouse(viewport, "mouseup", { x: grip.x + width / 4, y: grip.y });
  // The plane should move by as many pixels as the pointer, so its old place in the view plus that
  // way gives the expected x.
  const moved = viewport.viewToWorld({ x: seeAt(start, 9).x + width / 4, y: 0, z: 0 });
  expect(getCuts()[0]).toBeCloseTo(moved.x, 1);
  // The next tests need the boxes in view again.
  viewport.setupViewFromFrustum(before);
  ViewClipTool.doClipClear(viewport);
});

test("faces that close cut bodies look as the style wants, and belong to their bodies", async () => {
  const { settings } = viewport.displayStyle;
  const { clipStyle } = settings;
  const seeColor = async () => {
    await viewport.waitForSceneCompletion();
    const { data, width } = expectDefined(viewport.readImageBuffer());
    const { x, y } = seeAt(5, 5);
    // Four bytes for each pixel, row by row: in an image 800 wide, x 100 and y 50 start at 4 * (50
    // * 800 + 100) = 160400.
    const at = 4 * (Math.round(y) * width + Math.round(x));
    return data[at] > data[at + 1] ? "red" : "green";
  };
  const colors = [await seeColor()];
  settings.clipStyle = ClipStyle.fromJSON({
    produceCutGeometry: true,
    cutStyle: { appearance: { rgb: { r: 255, g: 0, b: 0 } } },
  });
  // The upper end at 5 cuts through the box below the height of 10 that `seeAt` uses, so the view
  // shows the face that closes it.
  ViewClipTool.doClipToRange(viewport, new Range3d(-1, -1, -1, 40, 11, 5));
  colors.push(await seeColor());
  expect(await pick(5, 5)).toBe("0x21");
  // Without a `cutStyle`, the face takes the colour of its body again.
  settings.clipStyle = ClipStyle.fromJSON({ produceCutGeometry: true });
  colors.push(await seeColor());
  expect(colors).toEqual(["green", "red", "green"]);
  settings.clipStyle = clipStyle;
  ViewClipTool.doClipClear(viewport);
});

test("a side of a cut is looked at, flipped, removed; ends go to heights", async () => {
  await cut(ContextRotationId.Right, 25, 5);
  await cut(ContextRotationId.Back, 25, 8);
  const decoration = expectDefined(ViewClipDecoration.get());
  // Tried again until the decoration can do it. The view then turns over some time, hence the next
  // wait.
  await vi.waitUntil(() => decoration.doClipPlaneOrientView(0));
  await vi.waitUntil(() => viewport.rotation.rowZ().isAlmostEqual(Vector3d.unitX()), { timeout: 10_000 });
  expect(viewport.rotation.rowY().isAlmostEqual(Vector3d.unitZ()), "with its upper side up").toBe(true);

  const getPlanes = () => {
    const clip = viewport.view.getViewClip();
    // Gives an empty list both for a view without such a clip, where the left side is false, and
    // for a clip of another shape, where it is undefined.
    return (clip instanceof ClipVector && ViewClipTool.isSingleConvexClipPlaneSet(clip)?.planes) || [];
  };
  const [right, back] = getPlanes();
  expect(decoration.doClipPlaneNegate(1)).toBe(true);
  expect(getPlanes()[0].isAlmostEqual(right)).toBe(true);
  expect(getPlanes()[1].isAlmostEqual(back.cloneNegated())).toBe(true);
  expect(decoration.doClipPlaneClear(2), "without such a side").toBe(false);
  expect(decoration.doClipPlaneClear(0)).toBe(true);
  expect(getPlanes()).toHaveLength(1);
  // The remaining side has moved up to index 0. With the last side, the clip and its decoration go
  // as well.
  expect(decoration.doClipPlaneClear(0)).toBe(true);
  expect([viewport.view.getViewClip(), ViewClipDecoration.get()]).toEqual([undefined, undefined]);

  expect(ViewClipTool.doClipToRange(viewport, new Range3d(0, 0, 0, 0, 5, 5)), "a flat one").toBe(false);
  // The transform lifts the box by 2, so its heights of 1 to 9 become 3 to 11.
  ViewClipTool.doClipToRange(viewport, new Range3d(1, 1, 1, 9, 9, 9), Transform.createTranslationXYZ(0, 0, 2));
  ViewClipDecoration.create(viewport);
  const shape = expectDefined(ViewClipDecoration.get());
  const heights = Range1d.createNull();
  expect(shape.isClipShapeAlignedWithWorldUp(heights)).toBe(true);
  expect([heights.low, heights.high]).toEqual([3, 11]);
  expect(shape.doClipShapeSetZExtents(Range1d.createXX(4, 6))).toBe(true);
  // Overwrites the range instead of extending it; otherwise 3 to 11 would still be in it.
  shape.isClipShapeAlignedWithWorldUp(heights);
  expect([heights.low, heights.high]).toEqual([4, 6]);
});
