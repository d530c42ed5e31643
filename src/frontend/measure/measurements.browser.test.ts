/*
 * Drives the measuring tools in a browser with mouse events on a view of two boxes, and reads the
 * results from the tooltips of markers or from the places of labels. Points are given in world
 * coordinates and projected to the view for each click. Drawing and snapping take time, so
 * expectations are polled with `vi.waitFor`. The tests share one viewport and the kept
 * measurements, which is why they clear or restore what they change. The last test turns the view
 * and leaves it so, and therefore has to stay last.
 */
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from "vitest";
import { SnapMode } from "#common/rpc/model/SnapRequestProps.ts";
import { CorvaneStatus } from "#core/errors/CorvaneStatus.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import type { DecorateContext } from "#frontend/tools/input/DecorateContext.ts";
import type { HitDetail } from "#frontend/tools/input/HitDetail.ts";
import { LocateFilterStatus } from "#frontend/tools/input/LocateResponse.ts";
import { Ferrix } from "#frontend/tools/locate/Ferrix.ts";
import { clickView, sendMouse } from "#frontend/tools/testing/mouse.ts";
import { showBoxes } from "#frontend/tools/testing/showBoxes.ts";
import { StandardView, StandardViewId } from "#frontend/view/StandardView.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import type { MeasureVolumeTool } from "./MeasureElementTool.ts";
import { MeasureLabel } from "./MeasureLabel.ts";
import { MeasureMarker } from "./MeasureMarker.ts";
import { getTextWidth, pillHeight } from "./measureColors.ts";

let viewport: ScreenViewport;
let close: () => Promise<void>;

/** Snaps to surfaces, which needs no backend. */
class SurfaceSnapping extends Ferrix {
  /**
   * The first test replaces this answer with a spy to try another mode.
   */
  override getActiveSnapModes(): SnapMode[] {
    return [SnapMode.Nearest];
  }
}

beforeAll(async () => {
  // The top of the second box lies 5 m lower.
  const boxes = { "0x21": [0, 0, 0], "0x22": [20, 0, -5] } as const;
  // Metric units make the numbers in tooltips metres, which the expected values rely on.
  ({ viewport, close } = await showBoxes(boxes, { ferrix: new SurfaceSnapping(), unitSystem: "metric" }));
  await VarnixApp.quantityFormatter.whenInitialized;
  // The default tool has to be in place first, or its late start could end a tool that a test has
  // just run.
  await vi.waitUntil(() => VarnixApp.toolAdmin.activeTool?.toolId === "Select", { timeout: 20_000 });
});
// `close` gets its value in beforeAll, so it is looked up when the arrow function runs; passed
// directly, it would still be undefined.
afterAll(() => close());

async function click(point: Point3d, button = 0, ctrlKey = false): Promise<void> {
  // Set for every click, also without Ctrl, so that the key of an earlier click doesn't linger in
  // the input state.
  VarnixApp.toolAdmin.currentInputState.setKeyQualifiers(new MouseEvent("mousemove", { ctrlKey }));
  await clickView(viewport, viewport.worldToView(point), { button, ctrlKey });
}

/** Returns what a marker tells when the cursor is over it. */
async function readMarker(point: Point3d): Promise<string[]> {
  // The listener is added before the decorations are invalidated, so that the frame can't be
  // missed.
  const rendered = new Promise<void>((resolve) => viewport.onRender.addOnce(() => resolve()));
  viewport.invalidateDecorations();
  await rendered;
  // The pointer first goes to an empty place beside the boxes. MeasureMarker writes its title anew
  // only when the pointer enters it, so a pointer that stayed on the marker would leave old units
  // in the tooltip.
  await sendMouse(viewport, "mousemove", viewport.worldToView(Point3d.create(-4, -4, 0)));
  await sendMouse(viewport, "mousemove", viewport.worldToView(point));
  // Matches the lines inside the element of createMeasureToolTip. Without such a tooltip the
  // result is an empty list, which tests use to tell that no marker is there.
  const lines = viewport.vpDiv.querySelectorAll(".varnixjs-tooltip > div > div");
  return Array.from(lines, ({ textContent }) => textContent ?? "");
}

/**
 * Takes the first line that contains the name, and `parseFloat` drops the unit: "Distance: 20.6 m"
 * gives 20.6. A missing line gives NaN, which fails toBeCloseTo, so that `waitFor` tries again.
 */
const getNumber = (lines: readonly string[], name: string) =>
  Number.parseFloat(lines.find((line) => line.includes(name))?.split(": ")[1] ?? "");

/**
 * Points on the two roofs, 20 m apart in x and 5 m in height. Their distance is √425, about 20.6
 * m, and the slope is atan(-5 / 20), about -14°.
 */
const [high, low] = [Point3d.create(5, 5, 10), Point3d.create(25, 5, 5)];
const middle = high.interpolate(0.5, low);

test.each([
  ["exact ones", SnapMode.Nearest],
  ["in the middle of surfaces without exact ones", SnapMode.NearestKeypoint],
])("a line between points, %s, tells its slope, and stays until people clear it", async (_, mode) => {
  const snapping = vi.spyOn(VarnixApp.ferrix, "getActiveSnapModes").mockReturnValue([mode]);
  onTestFinished(() => snapping.mockRestore());
  await VarnixApp.tools.run("Measure.Distance");
  await click(high);
  await click(low);
  // The right button ends the line. The place lies between the boxes, where there is nothing to
  // snap to.
  await click(Point3d.create(15, -3, 0), 2);
  // Ends the measuring tool, so what is read below comes from keptMeasurements.
  await VarnixApp.toolAdmin.startDefaultTool();
  // A marker takes the pointer once its frame is drawn, and until that of the next one.
  await vi.waitFor(async () => {
    const lines = await readMarker(middle);
    // A precision of 0 allows a difference of less than 0.5, and one of 1 less than 0.05.
    expect(getNumber(lines, "Distance")).toBeCloseTo(Math.hypot(20, 5), 0);
    expect(getNumber(lines, "Slope")).toBeCloseTo(-14, 0);
    expect(getNumber(lines, "DeltaZ")).toBeCloseTo(-5, 1);
  });
  await VarnixApp.quantityFormatter.setActiveUnitSystem("usSurvey");
  // -5 m / 0.3048 is -16.4 ft. The marker is still the same one: its title function writes the
  // value in the new units.
  await vi.waitFor(async () => expect(getNumber(await readMarker(middle), "DeltaZ")).toBeCloseTo(-16.4, 1));
  await VarnixApp.quantityFormatter.setActiveUnitSystem("metric");
  await VarnixApp.tools.run("Measure.Clear");
  await vi.waitFor(async () => expect(await readMarker(middle)).toEqual([]));
});

test("lengths and areas are those of the model, whatever size the view shows it in", async () => {
  viewport.view.modelDisplayTransformProvider = {
    // Shows the model at half its size, so the roof point (5, 5, 10) appears at (2.5, 2.5, 5).
    getModelDisplayTransform: () => Transform.createOriginAndMatrix(undefined, Matrix3d.createUniformScale(0.5)),
  };
  // A frame has to pass first, or the wait for the scene could end with the one drawn at full
  // size.
  await new Promise(requestAnimationFrame);
  await viewport.waitForSceneCompletion();
  await VarnixApp.tools.run("Measure.Distance");
  const [start, end] = [high, low].map((point) => Point3d.create(point.x / 2, point.y / 2, point.z / 2));
  await click(start);
  await click(end);
  await click(Point3d.create(15, -3, 0), 2);
  await vi.waitFor(async () => {
    const text = await readMarker(start.interpolate(0.5, end));
    // The clicked points are only about 10.3 m apart in the view; the full 20.6 m shows that they
    // were taken back into the model.
    expect(getNumber(text, "Distance")).toBeCloseTo(Math.hypot(20, 5), 0);
  });
  await VarnixApp.tools.run("Measure.Clear");

  await VarnixApp.tools.run("Measure.AreaByPoints");
  // Three corners are enough for a square of 4 m as shown, which is 8 m in the model and so 64 m².
  // A triangle would have 32 m², well outside the tolerance of 5 that a precision of -1 gives.
  for (const [x, y] of [
    [0.5, 0.5],
    [4.5, 0.5],
    [4.5, 4.5],
  ])
    await click(Point3d.create(x, y, 5));
  await vi.waitFor(async () => {
    expect(getNumber(await readMarker(Point3d.create(2.5, 2.5, 5)), "Area")).toBeCloseTo(64, -1);
  });
  await VarnixApp.tools.run("Measure.Clear");
  // Later tests click at places of the model in full size.
  viewport.view.modelDisplayTransformProvider = undefined;
});

test("an element without a volume can be measured once it has one", async () => {
  const { varnix } = viewport;
  // Only models that people can edit change.
  const txns = { onModelGeometryChanged: new QoEvent() };
  vi.spyOn(varnix, "isBriefcaseConnection").mockReturnValue(true);
  // Carries just the one event that this test raises, and is deleted again when the test ends.
  Object.assign(varnix, { txns });
  const measure = vi.spyOn(varnix, "getMassProperties");
  onTestFinished(() => {
    vi.restoreAllMocks();
    Reflect.deleteProperty(varnix, "txns");
  });
  await VarnixApp.tools.run("Measure.Volume");
  const tool = VarnixApp.toolAdmin.activeTool as MeasureVolumeTool;
  const hit = { sourceId: "0x21", isElementHit: true } as HitDetail;
  measure.mockResolvedValue({ status: CorvaneStatus.ERROR });
  expect(await tool.filterHit(hit)).toBe(LocateFilterStatus.Reject);
  measure.mockResolvedValue({ status: CorvaneStatus.SUCCESS, volume: 1000 });
  // The query would now succeed, yet the element is still rejected: the tool keeps an earlier
  // answer until the geometry changes.
  expect(await tool.filterHit(hit)).toBe(LocateFilterStatus.Reject);
  // Makes the kept answer void, so the next call asks again and finds the volume.
  txns.onModelGeometryChanged.raiseEvent();
  expect(await tool.filterHit(hit)).toBe(LocateFilterStatus.Accept);
  await VarnixApp.toolAdmin.startDefaultTool();
});

test("a corner whose edges would cross others isn't taken, and the area goes on", async () => {
  await VarnixApp.tools.run("Measure.AreaByPoints");
  await click(Point3d.create(1, 1, 10));
  await click(Point3d.create(9, 1, 10), 0, true);
  await click(Point3d.create(5, 9, 10), 0, true);
  // From here the closing edge to (1, 1) would run along y = x and cross the edge from (9, 1) to
  // (5, 9) near (6.3, 6.3).
  await click(Point3d.create(9, 9, 10));
  await click(Point3d.create(1, 6, 10));
  await vi.waitFor(async () => {
    // Without the refused corner the area has the corners (1, 1), (9, 1), (5, 9) and (1, 6), which
    // make 42 m². The marker is sought at their centroid, about (4.4, 4.1).
    expect(getNumber(await readMarker(Point3d.create(4.4, 4.1, 10)), "Area")).toBeCloseTo(42, -1);
  });
  await VarnixApp.tools.run("Measure.Clear");
});

test("a location counts from where people's coordinates begin, and other measurements can begin at it", async () => {
  const { varnix } = viewport;
  // The tool subtracts this origin, so the point at (5, 5) is told as 691905 and 5335005.
  varnix.globalOrigin = Point3d.create(-691_900, -5_335_000, 0);
  onTestFinished(() => {
    varnix.globalOrigin = Point3d.createZero();
  });
  // Markers of other tests go with the next frame.
  await vi.waitFor(async () => expect(await readMarker(high)).toEqual([]));
  await VarnixApp.tools.run("Measure.Location");
  await click(high);
  await vi.waitFor(async () => {
    // The marker stands one pill height above its point. That is a distance in pixels, so it is
    // applied in view coordinates and turned back for readMarker, which takes a world point.
    const above = viewport.viewToWorld(viewport.worldToView(high).plusXYZ(0, -pillHeight, 0));
    const lines = await readMarker(above);
    expect([getNumber(lines, "X"), getNumber(lines, "Y")]).toEqual([
      expect.closeTo(691_905, 0),
      expect.closeTo(5_335_005, 0),
    ]);
    // These coordinates leave the global origin out. A snap may land slightly beside 5, as at
    // 4.98, so both leading digits are allowed.
    expect(lines.find((line) => line.includes("InModel"))).toMatch(/: \([45]\.\d+ m, [45]\.\d+ m, /);
  });
  // The roof is behind the marker, and would tell its own name there.
  expect(VarnixApp.ferrix.currHit).toBeUndefined();
  // Starting another tool hands the location over to the kept measurements. Its marker stands
  // above the point and leaves the point itself free for the next click.
  await VarnixApp.tools.run("Measure.Distance");
  await click(high);
  await click(low);
  await click(Point3d.create(15, -3, 0), 2);
  await vi.waitFor(async () => expect(getNumber(await readMarker(middle), "Distance")).toBeCloseTo(20.6, 0));
  await VarnixApp.tools.run("Measure.Clear");
});

test("what lies around the project can be measured, but no places where nothing is", async () => {
  const { varnix } = viewport;
  const { projectExtents } = varnix;
  // Shrinks the project to the first box, so that `low`, at x = 25, lies outside it.
  varnix.projectExtents = new Range3d(0, 0, 0, 10, 10, 10);
  onTestFinished(() => {
    varnix.projectExtents = projectExtents;
  });
  await vi.waitFor(async () => expect(await readMarker(high)).toEqual([]));
  await VarnixApp.tools.run("Measure.Distance");
  // The click in the middle hits nothing and must not add a point: the line still runs straight
  // from `high` to `low`, with its marker halfway at 20.6 m.
  for (const point of [high, Point3d.create(15, -3, 0), low]) await click(point);
  await click(Point3d.create(15, -3, 0), 2);
  await vi.waitFor(async () => expect(getNumber(await readMarker(middle), "Distance")).toBeCloseTo(20.6, 0));
  await VarnixApp.tools.run("Measure.Clear");
});

test("what a toolbar would hide stands beside it", async () => {
  const toolbar = document.body.appendChild(document.createElement("div"));
  onTestFinished(() => toolbar.remove());
  toolbar.role = "toolbar";
  const { x, y } = viewport.worldToView(middle);
  const { left, top } = viewport.canvas.getBoundingClientRect();
  // Covers the view from 30 pixels left of the point to 10 right of it, and 100 up and down. The
  // shortest way out is therefore to the right, where the label begins 6 pixels beyond the
  // toolbar, at x + 16.
  toolbar.style.cssText = `position: fixed; left: ${left + x - 30}px; top: ${top + y - 100}px; width: 40px; height: 200px`;
  const label = new MeasureLabel(middle, "2.5 m", 0);
  // addDecorator returns the function that removes the decorator again, which runs when the test
  // ends.
  onTestFinished(VarnixApp.viewManager.addDecorator({ decorate: (context) => label.addDecoration(context) }));
  const width = getTextWidth(label.label) + 20;
  // findWayOut remembers the places of toolbars for half a second, so the first frames may not
  // know this one yet. Each try asks for a new frame.
  await vi.waitFor(() => {
    viewport.invalidateDecorations();
    expect(label.position.x - width / 2).toBeGreaterThan(x + 10);
  });
});

test("a label at the edge of the view stands wholly inside", async () => {
  const { left, right, top, bottom } = viewport.viewRect;
  // The points lie just inside the edges, because a label whose point is out of view isn't placed
  // at all.
  const edges = [left + 1, right - 2].map((x) => viewport.viewToWorld(Point3d.create(x, bottom - 2, 0.5)));
  const labels = edges.map((point) => new MeasureLabel(point, "2.5 m", 0));
  // It would stand above the view.
  labels.push(new MeasureLabel(viewport.viewToWorld(Point3d.create((left + right) / 2, top + 2, 0.5)), "2.5 m"));
  const decorate = (context: DecorateContext) => {
    for (const label of labels) label.addDecoration(context);
  };
  onTestFinished(VarnixApp.viewManager.addDecorator({ decorate }));
  const halfWidth = (getTextWidth("2.5 m") + 20) / 2;
  await vi.waitFor(() => {
    viewport.invalidateDecorations();
    // Positions are zero until the first frame has placed the labels, so early tries may fail.
    const [first, last, highest] = labels.map(({ position }) => position);
    expect(first.x - halfWidth).toBeGreaterThanOrEqual(left);
    expect(last.x + halfWidth).toBeLessThanOrEqual(right + 1);
    expect(first.y + pillHeight / 2).toBeLessThanOrEqual(bottom + 1);
    expect(highest.y - pillHeight / 2).toBeGreaterThanOrEqual(top);
  });
});

test("the values of measurements that lie close together don't cover each other", async () => {
  // All three share one place, and `undefined` leaves the size at its default of 25 by 25 pixels,
  // to which the value adds its width.
  const markers = ["1", "2", "3"].map((label) => new MeasureMarker(label, "", middle, undefined, "2.5 m"));
  const decorate = (context: DecorateContext) => {
    for (const marker of markers) marker.addDecoration(context);
  };
  onTestFinished(VarnixApp.viewManager.addDecorator({ decorate }));
  // Taken once and read on each try: addMarker changes these same objects in place with every
  // frame.
  const [first, second, third] = markers.map(({ rect }) => rect);
  await vi.waitFor(() => {
    viewport.invalidateDecorations();
    // Makes sure that the markers have been laid out, as rects without a size could pass for ones
    // that are apart.
    expect(first.width).toBeGreaterThan(0);
    // keepApart tries the place itself, then one step down, then one up. With a height of 25 and a
    // gap of 2, the markers end at offsets of 0, 27 and -27 pixels.
    expect([first.overlaps(second), second.overlaps(third), third.overlaps(first)]).toEqual([false, false, false]);
  });
});

test("without a choice of plane, the area of a wall is that of the wall, also from its edge on", async () => {
  viewport.view.setRotation(StandardView.getStandardRotation(StandardViewId.RightIso));
  viewport.view.lookAtVolume(Range3d.create(Point3d.createZero(), Point3d.create(10, 10, 10)), 2);
  // Clicks are projected with worldToView, so the viewport has to take over the new rotation
  // before any point is clicked.
  viewport.synchWithView();
  await viewport.waitForSceneCompletion();
  await VarnixApp.tools.run("Measure.AreaByPoints");
  // The corners lie on the wall at y = 0 and span 8 m in both x and z, which makes 64 m². Measured
  // on the ground plane, an upright wall would have no area.
  for (const [x, z] of [
    [0.2, 1],
    [8.2, 1],
    [8.2, 9],
  ])
    await click(Point3d.create(x, 0, z));
  await vi.waitFor(async () => {
    expect(getNumber(await readMarker(Point3d.create(4.2, 0, 5)), "Area")).toBeCloseTo(64, -1);
  });
  await VarnixApp.tools.run("Measure.Clear");
});
