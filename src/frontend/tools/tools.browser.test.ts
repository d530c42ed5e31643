/*
 * Tests the tools from end to end in a browser: events are dispatched on the page, and the outcome
 * is read from the viewport, the selection and the active tool. One app with two boxes serves for
 * the whole run, so the tests share its state. Before each test the pose and the selection are
 * reset, but not the active tool; a test that starts one has to get back to `Select` itself. The
 * helpers wait for the tool admin after each event, which keeps the steps of a test in order. What
 * comes later, by timers or animation, is polled for.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, onTestFinished, test, vi } from "vitest";
import { SnapHeat, SnapMode } from "#common/rpc/model/SnapRequestProps.ts";
import { expectDefined } from "#core/expectDefined.ts";
import { QoDuration } from "#core/time/QoDuration.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import type { SpatialViewState } from "#frontend/view/SpatialViewState.ts";
import { GridOrientationType } from "#frontend/view/ViewDetails.ts";
import type { ViewPose } from "#frontend/view/ViewPose.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { ViewHistory } from "#frontend/viewport/ViewHistory.ts";
import { Arc3d } from "#geometry/curves/Arc3d.ts";
import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";
import { HitDetail } from "./input/HitDetail.ts";
import { CoordinateLockOverrides } from "./input/InteractiveTool.ts";
import { PrimitiveTool } from "./input/PrimitiveTool.ts";
import { EventHandled, type QoButtonEvent } from "./input/QoButtonEvent.ts";
import { SnapDetail } from "./input/SnapDetail.ts";
import { Tool } from "./input/Tool.ts";
import { Ferrix } from "./locate/Ferrix.ts";
import { intersectXY } from "./locate/intersectXY.ts";
import { NavigateMotion } from "./navigate/NavigateMotion.ts";
import type { SetupCameraTool } from "./navigate/SetupCameraTool.ts";
import { PanViewTool } from "./navigate/viewTools.ts";
import { ParseAndRunResult } from "./ToolRegistry.ts";
import { showBoxes } from "./testing/showBoxes.ts";

const [left, right] = ["0x21", "0x22"];
/**
 * The middle of the left box's top, as the boxes measure 10 m. `onRight` is the same on the other
 * box, which starts at x = 20, and `between` lies on the ground in the gap from 10 to 20.
 */
const onLeft = Point3d.create(5, 5, 10);
const onRight = Point3d.create(25, 5, 10);
const between = Point3d.create(15, 5, 0);
let viewport: ScreenViewport;
let home: ViewPose;
let close: () => Promise<void>;

/** Snaps to surfaces, which needs no backend. */
class SurfaceSnapping extends Ferrix {
  override getActiveSnapModes(): SnapMode[] {
    return [SnapMode.Nearest];
  }
}

beforeAll(async () => {
  const boxes = { [left]: [0, 0, 0], [right]: [20, 0, 0] } as const;
  ({ viewport, close } = await showBoxes(boxes, { ferrix: new SurfaceSnapping() }));
  // Taken before any test moves the view; `beforeEach` returns to it.
  home = viewport.view.savePose();
  // The default tool becomes active some time after the startup. Events sent before that wouldn't
  // reach `Select`.
  await vi.waitUntil(() => VarnixApp.toolAdmin.activeTool?.toolId === "Select", { timeout: 20_000 });
});
afterAll(() => close());
beforeEach(() => {
  viewport.view.applyPose(home);
  viewport.synchWithView();
  viewport.varnix.selectionSet.emptyAll();
});

type Init = MouseEventInit & WheelEventInit;

/** Sends an event of the page, as the browser does, and waits until the tools are done with it. */
async function send(type: string, { x, y }: XAndY, init: Init = {}, target: EventTarget = viewport.canvas) {
  // `init` comes last, so a caller can override these defaults too.
  const at = { bubbles: true, cancelable: true, clientX: x, clientY: y, ...init };
  target.dispatchEvent(type === "wheel" ? new WheelEvent(type, at) : new MouseEvent(type, at));
  await settle();
}

async function settle(): Promise<void> {
  await VarnixApp.toolAdmin.processEvent();
}

async function drag(from: XAndY, to: XAndY, button: number, init: Init = {}, target?: EventTarget): Promise<void> {
  // `button` counts left, middle, right as 0, 1, 2, while `buttons` is a bit mask in which the
  // middle one is 4 and the right one 2.
  const buttons = [1, 4, 2][button];
  // The first move and the press go to the canvas in any case. Only what follows goes to `target`,
  // as when a drag leaves the view.
  await send("mousemove", from);
  await send("mousedown", from, { button, buttons, ...init });
  // Shorter presses are clicks.
  await new Promise((resolve) => setTimeout(resolve, 80));
  // Several moves, as a hand makes them. From x = 100 to 160 they are at 118, 142 and 160, so the
  // last one is exactly at the end.
  for (const fraction of [0.3, 0.7, 1]) {
    const point = { x: from.x + fraction * (to.x - from.x), y: from.y + fraction * (to.y - from.y) };
    await send("mousemove", point, { buttons, ...init }, target);
  }
  await send("mouseup", to, { button, ...init }, target);
}

/**
 * Returns the selection after the click, in the order in which its set yields the ids.
 */
async function click(point: Point3d, init: Init = {}): Promise<string[]> {
  const at = viewport.worldToView(point);
  await send("mousedown", at, { buttons: 1, ...init });
  await send("mouseup", at, init);
  return [...viewport.varnix.selectionSet.elements];
}

/** Sends what the fingers on the view do. Those that aren't given any more have been lifted. */
async function touch(type: string, fingers: readonly XAndY[], changed = fingers): Promise<void> {
  const target = viewport.canvas;
  // A finger is identified by its index, so it must keep its place in the array from one event to
  // the next.
  const toTouches = (points: readonly XAndY[]) =>
    points.map(({ x, y }, identifier) => new Touch({ identifier, target, clientX: x, clientY: y }));
  const [targetTouches, changedTouches] = [toTouches(fingers), toTouches(changed)];
  // When the fingers are lifted, `touches` is empty and `changedTouches` tells where they were.
  const init = { bubbles: true, cancelable: true, touches: targetTouches, targetTouches, changedTouches };
  target.dispatchEvent(new TouchEvent(type, init));
  await settle();
}

/**
 * Sends no `keyup`, so to a tool that tracks keys this one stays down. The event starts at the
 * body, wherever the focus is.
 */
const press = async (key: string) => {
  document.body.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true }));
  await settle();
};

test("a click selects, Ctrl adds and takes away, a click beside everything selects nothing", async () => {
  expect(await click(onLeft)).toEqual([left]);
  expect(await click(onRight)).toEqual([right]);
  // The element added last comes last.
  expect(await click(onLeft, { ctrlKey: true })).toEqual([right, left]);
  expect(await click(onRight, { ctrlKey: true })).toEqual([left]);
  // With Ctrl, a click that hits nothing keeps the selection; without it, the next line empties
  // it.
  expect(await click(between, { ctrlKey: true })).toEqual([left]);
  expect(await click(between)).toEqual([]);
});

// The numbers are the x of the start and the end. The left box reaches from 0 to 10: a drag from
// -3 to 8 cuts it, one from -3 to 15 encloses it, and one back from 22 to 3 touches both boxes.
test.each([
  ["to the right only what lies inside", -3, 8, []],
  ["to the right no less", -3, 15, [left]],
  ["to the left also what is touched", 22, 3, [right, left]],
])("a drag selects %s", async (_, from, to, selected) => {
  // In y the drag goes from -2 to 12, beyond the boxes on both sides, so that x alone decides.
  const [first, second] = [Point3d.create(from, -2, 10), Point3d.create(to, 12, 10)].map((p) =>
    viewport.worldToView(p),
  );
  await drag(first, second, 0);
  expect([...viewport.varnix.selectionSet.elements].toSorted()).toEqual(selected.toSorted());
});

// `moved` is how many pixels the point should shift: none for zooming and turning, and as far as
// the mouse for panning.
describe("the point under the cursor stays there", () => {
  test.each([
    ["when the wheel zooms", onLeft, async (at: XAndY) => send("wheel", at, { deltaY: -100 }), { x: 0, y: 0 }],
    [
      "when the middle button turns with Shift",
      onRight,
      async (at: XAndY) => drag(at, { x: at.x + 60, y: at.y - 30 }, 1, { shiftKey: true }),
      { x: 0, y: 0 },
    ],
    [
      "when the middle button pans",
      onLeft,
      async (at: XAndY) => drag(at, { x: at.x + 60, y: at.y + 30 }, 1),
      { x: 60, y: 30 },
    ],
  ])("%s", async (_, point, act, moved) => {
    // Runs without and with a camera, because in perspective the depth of the point matters as
    // well.
    for (const isCameraOn of [false, true]) {
      viewport.view.applyPose(home);
      viewport.synchWithView();
      if (isCameraOn) viewport.turnCameraOn();
      const before = viewport.view.savePose();
      const at = viewport.worldToView(point);
      await act(at);
      // Makes sure that something happened; a view that ignored the event would keep the point in
      // place too.
      expect(viewport.view.savePose().equal(before)).toBe(false);
      const after = viewport.worldToView(point);
      // Zero digits allow a difference of less than half a pixel.
      expect(after.x - at.x).toBeCloseTo(moved.x, 0);
      expect(after.y - at.y).toBeCloseTo(moved.y, 0);
      expect(VarnixApp.toolAdmin.activeTool?.toolId).toBe("Select");
    }
  });
});

// Each notch sets a timeout that saves an undo step and cancels the one before. The fake timers
// are never advanced, so no step is saved between the notches, even though the delay is zero.
test("one step leads back from a long zoom", async () => {
  viewport.clearViewUndo();
  viewport.saveViewUndo();
  const { undoDelay } = ViewHistory;
  ViewHistory.undoDelay = QoDuration.fromMilliseconds(0);
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  try {
    for (let notch = 0; notch < 5; notch++) await send("wheel", viewport.worldToView(onLeft), { deltaY: -100 });
    viewport.doUndo(QoDuration.fromMilliseconds(0));
  } finally {
    vi.useRealTimers();
    // The delay is static and would otherwise stay zero for the tests that follow.
    ViewHistory.undoDelay = undoDelay;
  }
  expect(viewport.view.savePose().equal(home)).toBe(true);
});

// The wall is the face of the left box at x = 0, and the camera starts 4 m before it. Coming
// nearer by a fraction each time would never reach it. Once a notch would gain less than 0.25 m,
// the camera moves on by 0.25 m instead, and so gets past 0.5.
test("the wheel takes a camera through a wall", async () => {
  const view = viewport.view as SpatialViewState;
  const [eyePoint, targetPoint] = [Point3d.create(-4, 5, 5), Point3d.create(0, 5, 5)];
  view.lookAt({ eyePoint, targetPoint, upVector: Vector3d.unitZ() });
  viewport.synchWithView();
  // The centre of the 400 × 200 view, so the zoom goes straight along the line of sight.
  for (let notch = 0; notch < 30; notch++) await send("wheel", { x: 200, y: 100 }, { deltaY: -100 });
  expect(view.getEyePoint().x).toBeGreaterThan(0.5);
});

test("arrow keys move the view when the focus is on what is around it, and not from elsewhere", async () => {
  const around = document.createElement("main");
  const elsewhere = document.createElement("button");
  // Puts both elements into the page first, then moves the view into `around`. The button stays
  // outside as a sibling.
  viewport.parentDiv.before(around, elsewhere);
  around.append(viewport.parentDiv);
  // Lets a script focus the element, which a `main` otherwise doesn't allow.
  around.tabIndex = -1;
  onTestFinished(() => {
    around.replaceWith(viewport.parentDiv);
    elsewhere.remove();
  });
  const { x } = viewport.worldToView(onRight);
  elsewhere.focus();
  await press("ArrowLeft");
  // Compared exactly, since nothing at all may have moved.
  expect(viewport.worldToView(onRight).x).toBe(x);
  around.focus();
  await press("ArrowLeft");
  // The view moves in an animation, so the 10 pixels are waited for. ArrowLeft shifts what is seen
  // to the right.
  await vi.waitFor(() => expect(viewport.worldToView(onRight).x).toBeGreaterThan(x + 10));
  // Ends the animation.
  viewport.setAnimator();
});

// The page gets no `mouseup` here. The first move that reports no buttons has to end the drag.
test("a drag ends when its button was released outside the window", async () => {
  const at = viewport.worldToView(onLeft);
  await send("mousedown", at, { button: 1, buttons: 4 });
  await new Promise((resolve) => setTimeout(resolve, 80));
  await send("mousemove", { x: at.x + 20, y: at.y }, { buttons: 4 });
  expect(VarnixApp.toolAdmin.activeTool?.toolId).toBe("View.Pan");
  await send("mousemove", { x: at.x + 90, y: at.y }, { buttons: 0 });
  expect(VarnixApp.toolAdmin.activeTool?.toolId).toBe("Select");
  // The view stays at the 20 pixels reached while the button was down; the move to 90 came after
  // the release and doesn't count.
  expect(viewport.worldToView(onLeft).x).toBeCloseTo(at.x + 20, 0);
});

test("a drag goes on outside the view, and one step back undoes it whole", async () => {
  const at = viewport.worldToView(onLeft);
  await new Promise((resolve) => setTimeout(resolve, 600));
  // An end 500 pixels to the right lies beyond the view, which is 400 wide. The moves and the
  // release go to the body instead of the canvas.
  await drag(at, { x: at.x + 500, y: at.y + 300 }, 1, {}, document.body);
  expect(viewport.worldToView(onLeft).x).toBeCloseTo(at.x + 500, 0);
  viewport.doUndo();
  expect(viewport.worldToView(onLeft).x).toBeCloseTo(at.x, 0);
});

test("the element under the cursor lights up, and then the view rests while the mouse moves on it", async () => {
  const at = viewport.worldToView(onLeft);
  await send("mousemove", at);
  // Locating what is under the cursor takes time, and the flash follows later than the move.
  await vi.waitUntil(() => viewport.flashedId === left, { timeout: 20_000 });
  // Each pass of the render loop adds one and each drawn frame sets it back to zero. More than two
  // passes in a row without a frame mean that the view has come to rest.
  let passesSinceFrame = 0;
  const removals = [
    viewport.onRender.addListener(() => (passesSinceFrame = 0)),
    VarnixApp.viewManager.onBeginRender.addListener(() => passesSinceFrame++),
  ];
  await vi.waitUntil(() => passesSinceFrame > 2, { timeout: 20_000 });
  let frames = 0;
  removals.push(viewport.onRender.addListener(() => frames++));
  // The moves stay on the same box, one pixel apart. Waiting for an animation frame after each
  // gives the render loop the chance to draw, so a count of zero means something.
  for (let i = 0; i < 5; i++) {
    await send("mousemove", { x: at.x + i, y: at.y });
    await new Promise(requestAnimationFrame);
  }
  expect(frames).toBe(0);
  for (const remove of removals) remove();
  // Tells that the mouse went from the canvas to the body, which must end the flash.
  await send("mouseout", at, { relatedTarget: document.body });
  expect(viewport.flashedId).toBeUndefined();
});

test("Escape leads back from a view tool, then clears the selection, and a tool that throws ends itself", async () => {
  await VarnixApp.tools.run("View.Pan");
  expect(VarnixApp.toolAdmin.activeTool?.toolId).toBe("View.Pan");
  viewport.varnix.selectionSet.add(left);
  await press("Escape");
  expect(VarnixApp.toolAdmin.activeTool?.toolId).toBe("Select");
  expect(viewport.varnix.selectionSet.size, "the selection outlives the view tool").toBe(1);
  await press("Escape");
  expect(viewport.varnix.selectionSet.size).toBe(0);

  // Fails at the press, when the tool is already installed and active.
  class FailingTool extends PanViewTool {
    override async onDataButtonDown(): Promise<EventHandled> {
      throw new Error("no such luck");
    }
  }
  // True says that the tool was installed; the failure comes only with the click below.
  expect(await new FailingTool(viewport).run()).toBe(true);
  await click(onLeft);
  expect(VarnixApp.toolAdmin.activeTool?.toolId).toBe("Select");
  // `Select` isn't just active again, it also handles the next click.
  expect(await click(onLeft)).toEqual([left]);
});

test("a camera has its own height, and what it looks at another one", async () => {
  await VarnixApp.tools.run("View.SetupCamera");
  const tool = VarnixApp.toolAdmin.activeTool as SetupCameraTool;
  for (const lock of [tool.useCameraHeightProperty, tool.useTargetHeightProperty]) lock.value = true;
  // Two different heights, so that the test notices if one is used for both points.
  tool.cameraHeightProperty.value = 2;
  tool.targetHeightProperty.value = 7;
  expect([tool.getAdjustedEyePoint().z, tool.getAdjustedTargetPoint().z]).toEqual([2, 7]);
  // `beforeEach` doesn't change the tool, so the default one is started here.
  await VarnixApp.toolAdmin.startDefaultTool();
});

describe("fingers", () => {
  /** Moves fingers from the first places to the last ones, and lifts them. */
  async function gesture(...steps: XAndY[][]): Promise<void> {
    await touch("touchstart", steps[0]);
    for (const fingers of steps.slice(1)) await touch("touchmove", fingers);
    await touch("touchend", [], steps.at(-1));
  }

  test("a tap is a click", async () => {
    const at = viewport.worldToView(onLeft);
    await gesture([at]);
    // A tap is recognised by a timer, after the gesture itself has been handled.
    await vi.waitUntil(() => viewport.varnix.selectionSet.has(left));
  });

  test("two zoom to what lies between them, and take it along", async () => {
    const { x, y } = viewport.worldToView(onLeft);
    const sizeBefore = viewport.getPixelSizeAtPoint(onLeft);
    // `distance` is half the gap between the fingers. They go from 40 to 120 pixels apart while
    // their middle shifts by 20. Less the 19.2 pixels that are 0.2 inches at 96 per inch, the zoom
    // is 100.8 / 40 = 2.52.
    const spread = (distance: number, shift: number) => [
      { x: x - distance + shift, y },
      { x: x + distance + shift, y },
    ];
    await gesture(spread(20, 0), spread(40, 10), spread(60, 20));
    // The first 0.2 inches don't count.
    expect(sizeBefore / viewport.getPixelSizeAtPoint(onLeft)).toBeCloseTo((120 - 19.2) / 40, 1);
    expect(viewport.worldToView(onLeft).x).toBeCloseTo(x + 20, 0);
    expect(VarnixApp.toolAdmin.activeTool?.toolId).toBe("Select");
  });

  test("one turns the view, which glides on after a flick until it is touched", async () => {
    const { x, y } = viewport.worldToView(onRight);
    const turned = vi.fn();
    await gesture([{ x, y }], [{ x: x + 30, y }], [{ x: x + 60, y }]);
    const after = viewport.rotation.clone();
    expect(viewport.worldToView(onRight).x).toBeCloseTo(x, 0);
    // Seen from above, the x axis of the view has no y component, so a value away from zero shows
    // that it turned.
    expect(viewport.rotation.rowX().y).not.toBeCloseTo(0, 1);
    const remove = viewport.onViewChanged.addListener(turned);
    // No event is sent here, so a change of the rotation can only come from the gliding.
    await vi.waitUntil(() => !viewport.rotation.isAlmostEqual(after));
    await touch("touchstart", [{ x, y }]);
    // Forgets the changes up to the touch. From here on, a single one fails the test.
    turned.mockClear();
    await new Promise((resolve) => setTimeout(resolve, 100));
    expect(turned).not.toHaveBeenCalled();
    await touch("touchend", [], [{ x, y }]);
    // The touch was a tap too, which would click while another test runs.
    clearTimeout(VarnixApp.toolAdmin.currentInputState.touchTapTimer);
    remove();
  });
});

test("keys walk on the level, and the view never turns over", async () => {
  const view = viewport.view as SpatialViewState;
  // Looks slightly down, by 0.75 m over 20 m, to show that walking doesn't follow the line of
  // sight into the ground.
  const [eyePoint, targetPoint] = [Point3d.create(-20, 5, 1.75), Point3d.create(0, 5, 1)];
  view.lookAt({ eyePoint, targetPoint, upVector: Vector3d.unitZ() });
  viewport.synchWithView();
  await VarnixApp.tools.run("View.LookAndMove", viewport);
  // A key repeats while it is held; tests of other pages may take the focus in between.
  await vi.waitUntil(async () => {
    await press("w");
    return view.getEyePoint().x > eyePoint.x + 0.1;
  });
  // Another window gets the release of the key.
  dispatchEvent(new Event("blur"));
  // The eye counts as standing once its x is the same after 100 ms.
  await vi.waitUntil(async () => {
    const { x } = view.getEyePoint();
    await new Promise((resolve) => setTimeout(resolve, 100));
    return view.getEyePoint().x === x;
  });
  // The z axis of the view points back at the viewer, so it rises when one looks down: here about
  // 0.75 / 20 = 0.0375. Home levels it to zero.
  expect(viewport.rotation.rowZ().z).toBeGreaterThan(0.01);
  await vi.waitUntil(async () => {
    await press("Home");
    return Math.abs(viewport.rotation.rowZ().z) < 1e-9;
  });
  await press("Escape");
  const { x, y, z } = view.getEyePoint();
  expect(x).toBeLessThan(-10);
  // The eye is still at its height of 1.75 m and hasn't drifted sideways, although it looked down
  // while walking.
  expect([y, z]).toEqual([expect.closeTo(5, 6), expect.closeTo(1.75, 6)]);

  // Looks down by 84 degrees.
  const down = Point3d.create(Math.cos((84 * Math.PI) / 180), 0, -Math.sin((84 * Math.PI) / 180));
  view.lookAt({ eyePoint, targetPoint: eyePoint.plus(down), upVector: Vector3d.unitZ() });
  viewport.synchWithView();
  const motion = new NavigateMotion(viewport);
  const limit = (degrees: number) =>
    Angle.radiansToDegrees(motion.modifyPitchAngleToPreventInversion(Angle.degreesToRadians(degrees)));
  // From 84 degrees down, half a degree more is allowed, but 5 more are cut to 1, which stops at
  // 85. Looking up by 5 isn't limited.
  expect([0, -0.5, -5, 5].map(limit)).toEqual([0, -0.5, -1, 5].map((degrees) => expect.closeTo(degrees, 6)));
});

describe("exact points", () => {
  /** Takes points on elements, and keeps them. */
  class PointTool extends PrimitiveTool {
    readonly points: Point3d[] = [];
    /**
     * Whether the tool claims the press. The drag test tries both answers.
     */
    answer: EventHandled = EventHandled.Yes;

    override async onPostInstall(): Promise<void> {
      this.initLocateElements(false, true);
    }

    override async onRestartTool(): Promise<void> {}

    override async onDataButtonDown({ point }: QoButtonEvent): Promise<EventHandled> {
      // Kept as a copy, so that a later change to the event's point can't alter it.
      this.points.push(point.clone());
      return this.answer;
    }
  }

  test.each([
    ["keeps the press", EventHandled.Yes],
    ["leaves the press to others", EventHandled.No],
  ])("a drag that began with a point of a tool that %s leaves the view as it is", async (_, answer) => {
    const tool = new PointTool();
    tool.answer = answer;
    expect(await tool.run()).toBe(true);
    const [at, other] = [onLeft, onRight].map((point) => viewport.worldToView(point));
    await drag(at, { x: at.x + 60, y: at.y }, 0);
    // The press gave one point, and neither the moves nor the release added another.
    expect(tool.points).toHaveLength(1);
    expect(viewport.worldToView(onRight).x).toBeCloseTo(other.x, 0);
    await drag(at, { x: at.x + 60, y: at.y }, 1);
    expect(viewport.worldToView(onRight).x, "the middle button moves it").toBeCloseTo(other.x + 60, 0);
  });

  test("a key that the browser is kept from ends a tool all the same", async () => {
    // Marks each key event as default-prevented, as a page does that keeps a shortcut from the
    // browser.
    const refuse = (event: Event) => event.preventDefault();
    addEventListener("keydown", refuse);
    onTestFinished(() => removeEventListener("keydown", refuse));
    expect(await new PointTool().run()).toBe(true);
    await press("Escape");
    expect(VarnixApp.toolAdmin.activeTool).not.toBeInstanceOf(PointTool);
  });

  test("a tool gets the point on the element, the tentative point while there is one, or a crossing of the grid", async () => {
    const tool = new PointTool();
    expect(await tool.run()).toBe(true);
    // The cursor first rests on the other box, so the point has to come from the click and not
    // from an earlier place.
    await send("mousemove", viewport.worldToView(onRight));
    await click(onLeft);
    // The middle button places a point, which the next click elsewhere takes.
    await send("mousemove", viewport.worldToView(onRight));
    // Press and release follow at once, without the wait in `drag`, so this is a click and not the
    // start of panning.
    await send("mousedown", viewport.worldToView(onRight), { button: 1, buttons: 4 });
    await send("mouseup", viewport.worldToView(onRight), { button: 1 });
    expect(VarnixApp.tentativePoint.isSnapped).toBe(true);
    // Clicks in the gap, yet the tool is expected to get the tentative point on the right box.
    await click(between);
    expect(VarnixApp.tentativePoint.isActive).toBe(false);
    VarnixApp.toolAdmin.gridLock = true;
    viewport.view.setGridSettings(GridOrientationType.WorldXY, { x: 2, y: 2 }, 1);
    VarnixApp.ferrix.enableSnap(false);
    // Without snapping and locks by the tool, the grid decides alone in the step below.
    tool.changeLocateState(false, false, undefined, CoordinateLockOverrides.None);
    // The grid has lines every 2 m. 14.7 / 2 = 7.35 rounds to 7, which is 14, and 5.2 / 2 = 2.6
    // rounds to 3, which is 6.
    await click(Point3d.create(14.7, 5.2, 0));
    VarnixApp.toolAdmin.gridLock = false;
    await press("Escape");
    const expected = [onLeft, onRight, Point3d.create(14, 6, 0)];
    for (const [index, { x, y, z }] of expected.entries()) {
      expect(tool.points[index].x).toBeCloseTo(x, 0);
      expect(tool.points[index].y).toBeCloseTo(y, 0);
      expect(tool.points[index].z).toBeCloseTo(z, 0);
    }
    // Three clicks with the left button, three points: the middle button gave the tool none.
    expect(tool.points).toHaveLength(3);
  });

  test("curves cross where they would if they were longer, as seen in the view", () => {
    const hit = new HitDetail({
      hitPoint: onLeft,
      viewport,
      sourceId: left,
      hitSource: 1,
      priority: 0,
      distXY: 0,
      distFraction: 0,
    });
    // Makes a snap as the locate code would, with the curve it lies on and the point on that
    // curve.
    const snapTo = (curve: CurvePrimitive, point: Point3d) => {
      const snap = new SnapDetail(hit, SnapMode.Nearest, SnapHeat.InRange, point);
      snap.setCurvePrimitive(curve);
      return snap;
    };
    const line = snapTo(LineSegment3d.createXYZXYZ(0, 0, 10, 4, 4, 10), Point3d.create(4, 4, 10));
    // 7 m lower than `line`, and the two don't reach each other. Extended and seen from above they
    // cross at (20, 20), and the height of 10 comes from the first snap.
    const lower = snapTo(LineSegment3d.createXYZXYZ(20, 0, 3, 20, 5, 3), Point3d.create(20, 0, 3));
    const arc = snapTo(Arc3d.createXY(Point3d.create(10, 10, 0), 5), Point3d.create(15, 10, 0));
    const parallel = snapTo(LineSegment3d.createXYZXYZ(1, 0, 0, 5, 4, 0), Point3d.create(1, 0, 0));
    // The line y = x meets the circle of radius 5 about (10, 10) at 10 ± 3.54. Expected is the
    // crossing at 6.46, on the side of the line's snap point (4, 4).
    const half = 5 * Math.SQRT1_2;
    expect(intersectXY(line, lower)?.snapPoint.isAlmostEqual({ x: 20, y: 20, z: 10 }, 1e-6)).toBe(true);
    expect(intersectXY(line, arc)?.snapPoint.isAlmostEqual({ x: 10 - half, y: 10 - half, z: 10 }, 1e-6)).toBe(true);
    // Both run in the direction (1, 1), so they never meet, however long they are.
    expect(intersectXY(line, parallel)).toBeUndefined();
  });
});

describe("key-ins", () => {
  class EchoTool extends Tool {
    /**
     * An id of two words that begins with the id of the other tool. The parser has to prefer the
     * longer match.
     */
    static override toolId = "Echo Twice";
    static override minArgs = 1;
    static override maxArgs = 2;
    static heard: string[] = [];

    override async parseAndRun(...args: string[]): Promise<boolean> {
      // Stored on `EchoTool` by name, so that the subclass writes to the same array.
      EchoTool.heard = args;
      return args[0] !== "nothing";
    }
  }
  class EchoOnceTool extends EchoTool {
    static override toolId = "Echo";
  }

  // Inside quotes, a doubled quote stands for one. `echo twice` without arguments is a wrong count
  // for `Echo Twice`, and not `Echo` with the argument "twice".
  test.each([
    ["echo twice a b", ParseAndRunResult.Success, ["a", "b"]],
    ['  ECHO Twice "a ""b"" c"  d ', ParseAndRunResult.Success, ['a "b" c', "d"]],
    ["echo a", ParseAndRunResult.Success, ["a"]],
    ["echo nothing", ParseAndRunResult.FailedToRun, ["nothing"]],
    ["echo twice", ParseAndRunResult.BadArgumentCount, []],
    ["echo twice a b c", ParseAndRunResult.BadArgumentCount, []],
    ['echo "a', ParseAndRunResult.MismatchedQuotes, []],
    ["ech a", ParseAndRunResult.ToolNotFound, []],
    ["", ParseAndRunResult.ToolNotFound, []],
  ])("%s", async (keyin, result, args) => {
    for (const toolClass of [EchoOnceTool, EchoTool]) VarnixApp.tools.register(toolClass, "Test");
    // Emptied for each case, so that an empty list shows that the tool never ran.
    EchoTool.heard = [];
    expect(await VarnixApp.tools.parseAndRun(keyin)).toBe(result);
    expect(EchoTool.heard).toEqual(args);
  });

  test("are found by parts of them, and tools without a namespace are refused", () => {
    const found = Array.from(VarnixApp.tools.findPartialMatches("rot vi"), (result) => [
      result.matchedValue,
      result.getBoldMask().map(Number).join(""),
    ]);
    // The parts match in another order than in the id and regardless of case. The mask has a digit
    // for each of the 11 characters of `View.Rotate`, with ones at "Vi" and "Rot".
    expect(found).toEqual([["View.Rotate", "11000111000"]]);
    class Homeless extends Tool {
      static override toolId = "Homeless";
    }
    expect(() => VarnixApp.tools.register(Homeless)).toThrow("Tools must have a namespace");
  });
});

test("a press in a view comes after what was typed in a field", async () => {
  const field = document.createElement("input");
  document.body.append(field);
  onTestFinished(() => field.remove());
  const order: string[] = [];
  // Reports only in a later task, as a field does that commits its value after the blur. The press
  // has to wait for that, not just for the blur.
  field.addEventListener("blur", () => setTimeout(() => order.push("typed")));
  field.focus();
  const tool = expectDefined(VarnixApp.toolAdmin.activeTool);
  // Stands in for the press of the active tool, which records the order and leaves the selection
  // alone.
  const press = vi.spyOn(tool, "onDataButtonDown").mockImplementation(async () => {
    order.push("pressed");
    return EventHandled.Yes;
  });
  // A dispatched `mousedown` doesn't move the focus as a real one does, so the blur has to come
  // from the app's own handling.
  await send("mousedown", viewport.worldToView(onLeft), { buttons: 1 });
  await send("mouseup", viewport.worldToView(onLeft));
  expect(order).toEqual(["typed", "pressed"]);
  press.mockRestore();
});
