/*
 * Drives the point aid in a browser through mouse and keyboard events, on a view with two boxes
 * that the tests share. Before each test a new line tool runs and gets its first point by a click,
 * and the fields take the keyboard. Typing tests then compare the points that the tool receives
 * with offsets from that first one. The later tests call projections, rotations and the change of
 * views directly, with small numbers that can be checked by hand.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, test, vi } from "vitest";
import { Cartographic } from "#common/geo/Cartographic.ts";
import { EcefLocation } from "#common/geo/EcefLocation.ts";
import { SnapHeat, SnapMode } from "#common/rpc/model/SnapRequestProps.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { HitDetail, HitPriority, HitSource } from "#frontend/tools/input/HitDetail.ts";
import { PrimitiveTool } from "#frontend/tools/input/PrimitiveTool.ts";
import { EventHandled, type QoButtonEvent } from "#frontend/tools/input/QoButtonEvent.ts";
import { SnapDetail } from "#frontend/tools/input/SnapDetail.ts";
import { showBoxes } from "#frontend/tools/testing/showBoxes.ts";
import { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { getSnapRotation } from "./rotations.ts";
import { ContextRotationId, TrivecHintBuilder } from "./TrivecHintBuilder.ts";
import { ItemField } from "./TrivecState.ts";
import { TrivecViewportUI } from "./TrivecViewportUI.ts";

/**
 * The viewport lives for the whole run, while `tool` is replaced before each test, so points don't
 * carry over.
 */
let viewport: ScreenViewport;
let close: () => Promise<void>;
let tool: LineTool;

/** Takes points, each measured from the last one. */
class LineTool extends PrimitiveTool {
  readonly points: Point3d[] = [];
  readonly moved = Point3d.createZero();

  override async onPostInstall(): Promise<void> {
    this.initLocateElements(false, true);
    // With no snap modes, the boxes don't draw the cursor to their corners, and the expected
    // coordinates depend on the aid alone.
    VarnixApp.ferrix.getActiveSnapModes = () => [];
  }

  override async onRestartTool(): Promise<void> {}

  override async onDataButtonDown({ point }: QoButtonEvent): Promise<EventHandled> {
    this.points.push(point.clone());
    const hints = new TrivecHintBuilder();
    // The new point becomes the origin of the compass, so the next distance counts from here.
    hints.setOrigin(point);
    hints.sendHints();
    return EventHandled.Yes;
  }

  override async onMouseMotion({ point }: QoButtonEvent): Promise<void> {
    this.moved.setFromPoint3d(point);
  }
}

beforeAll(async () => {
  ({ viewport, close } = await showBoxes(
    { "0x21": [0, 0, 0], "0x22": [20, 0, 0] },
    { trivec: new TrivecViewportUI(), unitSystem: "metric" },
  ));
  await VarnixApp.quantityFormatter.whenInitialized;
  // Startup has to end with the selection tool in place; otherwise its installation could come
  // after that of the line tool and end it.
  await vi.waitUntil(() => VarnixApp.toolAdmin.activeTool?.toolId === "Select", { timeout: 20_000 });
});
afterAll(() => close());
beforeEach(async () => {
  tool = new LineTool();
  expect(await tool.run()).toBe(true);
  // This click sets the origin near (12, 4). Keys sent before a field has the keyboard would take
  // another path, hence the wait.
  await click(12, 4);
  await vi.waitUntil(() => VarnixApp.trivec.hasInputFocus, { timeout: 20_000 });
});

async function send(type: string, x: number, y: number, buttons = 0): Promise<void> {
  // View coordinates serve as client coordinates, which fits only while the canvas begins at the
  // top left corner of the window.
  const at = viewport.worldToView({ x, y, z: 0 });
  viewport.canvas.dispatchEvent(
    new MouseEvent(type, { bubbles: true, cancelable: true, clientX: at.x, clientY: at.y, buttons }),
  );
  // Handles the event before returning, so callers can send the next one in order.
  await VarnixApp.toolAdmin.processEvent();
}

async function click(x: number, y: number): Promise<void> {
  await send("mousemove", x, y);
  await send("mousedown", x, y, 1);
  await send("mouseup", x, y);
}

/** Types into the field that has the keyboard, as the browser does. */
async function type(...keys: string[]): Promise<void> {
  for (const key of keys) {
    const field = document.activeElement;
    const init = { key, bubbles: true, cancelable: true };
    // `dispatchEvent` returns `false` once a handler has prevented the default. Without a focused
    // element this is `true` as well, and nothing is inserted.
    const isTaken = !field?.dispatchEvent(new KeyboardEvent("keydown", init));
    // Key events made by a script don't change the text of an input, so single characters are
    // inserted here. Names such as "Enter" are longer and stay out.
    if (!isTaken && key.length === 1 && field instanceof HTMLInputElement)
      field.setRangeText(key, field.selectionStart ?? 0, field.selectionEnd ?? 0, "end");
    // Comes after the insertion, so a handler for it finds the new text in the field.
    field?.dispatchEvent(new KeyboardEvent("keyup", init));
    // What a key does may take a few turns.
    await new Promise((resolve) => setTimeout(resolve));
    await VarnixApp.toolAdmin.processEvent();
  }
}

/**
 * Adding 0 turns -0 into 0, which `toEqual` tells apart: -0.0001 would otherwise round to -0.
 */
const round = ({ x, y, z }: XYAndZ) => [x, y, z].map((value) => Math.round(value * 1000) / 1000 + 0);

describe("from the last point, people place the next one", () => {
  // Each row has a name, the cursor, the keys and the expected point. From (12, 4) with the cursor
  // at (20, 4.1), "5" gives (17, 4), as the 0.1 beside the axis is dropped. With the cursor at (5,
  // 7), offsets 3 and 1 give (9, 5): the cursor decides the signs.
  test.each<[string, [number, number], string[], (first: Point3d) => [number, number]]>([
    ["by a distance on the axis that they point along", [20, 4.1], ["5", "Enter"], ({ x, y }) => [x + 5, y]],
    ["by a distance and an angle", [15, 9], ["2", "Tab", "9", "0", "Enter"], ({ x, y }) => [x, y + 2]],
    [
      "by offsets, to the side where the cursor is",
      [5, 7],
      ["m", "3", "Tab", "1", "Enter"],
      ({ x, y }) => [x - 3, y + 1],
    ],
    ["by a sum of lengths", [20, 4.1], ["1", "+", ".", "5", "Enter"], ({ x, y }) => [x + 1.5, y]],
    ["with one offset locked to where it is", [15, 9], ["m", "x"], () => [15, 1]],
  ])("%s", async (_, cursor, keys, getExpected) => {
    // Taken from the tool instead of assuming (12, 4), so a shift from pixels to world doesn't
    // count as an error.
    const [first] = tool.points;
    await send("mousemove", ...cursor);
    await type(...keys);
    // In the row with "x", the click goes to (18, 1), but x has to stay at the locked 15.
    await click(cursor[0] + (keys.includes("x") ? 3 : 0), keys.includes("x") ? 1 : cursor[1]);
    const [x, y] = getExpected(first);
    // With 0 digits, `toBeCloseTo` allows a difference below 0.5, enough for a place taken from
    // the cursor. Typed values have to agree within 0.0000005.
    const digits = keys.includes("x") ? 0 : 6;
    expect(tool.points).toHaveLength(2);
    expect(tool.points[1].x).toBeCloseTo(x, digits);
    expect(tool.points[1].y).toBeCloseTo(y, digits);
  });

  test("the point follows what is typed, Escape frees it, and Enter places it", async () => {
    const [first] = tool.points;
    await send("mousemove", 20, 4.1);
    await type("3");
    await vi.waitUntil(() => Math.abs(tool.moved.x - first.x - 3) < 1e-6);
    await type("Escape");
    // The typed 3 held the point near x = 15; beyond 19 it follows the cursor at 20 again.
    await vi.waitUntil(() => tool.moved.x > 19);
    // The first Enter accepts the value, the second places the point.
    await type("3", "Enter", "Enter");
    await vi.waitUntil(() => tool.points.length === 2);
    expect(round(tool.points[1])).toEqual(round(first.plusXYZ(3, 0, 0)));
    // From there, the cursor is farther away than what was typed.
    await vi.waitUntil(() => VarnixApp.trivec._distance > 4);
    // ArrowUp puts the remembered 3 in place of the typed 1, so this point lies 3 + 3 = 6 from the
    // first.
    await type("1", "ArrowUp", "Enter");
    await vi.waitUntil(() => tool.points.length === 3);
    expect(round(tool.points[2])).toEqual(round(first.plusXYZ(6, 0, 0)));
    // With nothing typed, Escape ends the tool itself, and the aid stops with it.
    await type("Escape");
    expect(VarnixApp.toolAdmin.activeTool?.toolId).toBe("Select");
    expect(VarnixApp.trivec.isActive).toBe(false);
  });
});

test("what is typed before a field has the keyboard stands in front of what is typed into it", async () => {
  const [first] = tool.points;
  await send("mousemove", 20, 4.1);
  // Without focus in a field, the next keys arrive at the body and have to be kept until a field
  // can take them.
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
  for (const key of "12.") document.body.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true }));
  await VarnixApp.toolAdmin.processEvent();
  await vi.waitUntil(() => VarnixApp.trivec.hasInputFocus);
  await type("5");
  // "12." and "5" have to join to 12.5; a lost or misplaced key would give another distance.
  await vi.waitUntil(() => Math.abs(tool.moved.x - first.x - 12.5) < 1e-6);
});

test("a locked direction takes the place of a locked offset", async () => {
  await send("mousemove", 15, 9);
  await type("m", "x");
  expect(VarnixApp.trivec.getFieldLock(ItemField.X_Item)).toBe(true);
  await type("a");
  expect(VarnixApp.trivec.getFieldLock(ItemField.ANGLE_Item)).toBe(true);
  expect(VarnixApp.trivec.getFieldLock(ItemField.X_Item)).toBe(false);
});

test("points go along the line of sight to planes and lines", () => {
  const point = Point3d.create(3, 4, 7);
  const [ground, slope] = [Point3d.createZero(), Vector3d.create(0, -1, 1)];
  // The view looks along z, so x and y stay. The plane is z = y, which makes z = 4.
  const onPlane = TrivecHintBuilder.projectPointToPlaneInView(point, ground, slope, viewport);
  expect(onPlane && round(onPlane)).toEqual([3, 4, 4]);
  // This plane contains the line of sight, so there is no single point where they meet.
  expect(TrivecHintBuilder.projectPointToPlaneInView(point, ground, Vector3d.unitX(), viewport)).toBeUndefined();
  const onLine = TrivecHintBuilder.projectPointToLineInView(point, ground, Vector3d.unitX(), viewport);
  expect(onLine && round(onLine)).toEqual([3, 0, 0]);
  // Seen from above, this line is a mere point, so the view can't choose a place on it; the height
  // 7 of the point does.
  const onSight = TrivecHintBuilder.projectPointToLineInView(point, ground, Vector3d.unitZ(), viewport);
  expect(onSight && round(onSight)).toEqual([0, 0, 7]);
});

test("the plane of a face is that of the face also at a corner, from which a curve leaves it", () => {
  const hitPoint = Point3d.createZero();
  const hit = new HitDetail({
    hitPoint,
    viewport,
    hitSource: HitSource.Ferrix,
    sourceId: "0x21",
    priority: HitPriority.PlanarSurface,
    distXY: 0,
    distFraction: 0.5,
  });
  const snap = new SnapDetail(hit, SnapMode.NearestKeypoint, SnapHeat.InRange, hitPoint);
  // The segment climbs out of the face in the direction (0, 3, 4). Flattened onto the face that is
  // (0, 3, 0), hence the expected x axis (0, 1, 0), while z stays the normal of the face.
  snap.setCurvePrimitive(LineSegment3d.createXYZXYZ(0, 0, 0, 0, 3, 4));
  snap.normal = Vector3d.unitZ();
  const axes = getSnapRotation(snap);
  expect([axes?.rowX(), axes?.rowZ()].map((axis) => axis && round(axis))).toEqual([
    [0, 1, 0],
    [0, 0, 1],
  ]);
});

test("standard planes follow the axes of a model that is turned against north", () => {
  const { varnix } = viewport.view;
  const place = Cartographic.fromDegrees({ longitude: 11, latitude: 48 });
  const location = EcefLocation.createFromCartographicOrigin(place, undefined, Angle.createDegrees(20));
  // The model is shared, so tests that are added below this one find it turned too.
  varnix.setEcefLocation(location.toJSON());
  const front = TrivecHintBuilder.getContextRotation(ContextRotationId.Front, viewport);
  // Had the plane followed north, its normal would be 20 degrees off, with a y of about -0.94
  // instead of -1.
  expect(front && round(front.rowZ())).toEqual([0, -1, 0]);
});

test("a tool goes on although the view in which the compass stood was closed", () => {
  const container = document.body.appendChild(document.createElement("div"));
  // An empty `div` has no height of its own, so the second view gets a fixed size.
  container.style.cssText = "width: 100px; height: 100px";
  const other = ScreenViewport.create(container, viewport.view.clone());
  // Leaves the aid with a disposed viewport as its current one, just before leaving a view tool
  // restores the saved state.
  VarnixApp.trivec.currentView = other;
  other.dispose();
  container.remove();
  VarnixApp.trivec.onViewToolExit();
  // True for states above `NotEnabled`, so the aid needn't be active at this moment.
  expect(VarnixApp.trivec.isEnabled).toBe(true);
});
