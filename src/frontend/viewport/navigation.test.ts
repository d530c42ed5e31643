/*
 * Checks how a viewport moves its view: zooming, scrolling, fitting, turning the camera on,
 * snapping to a grid and keeping connected viewports together. Where a move is checked, the test
 * notes screen positions, pixel sizes or a pose, moves the viewport and compares. The notes have
 * to come first, because the view changes in place. Results that carry rounding are compared
 * within a tolerance.
 */
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { Placement3d } from "#common/element/Placement3d.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { BlankConnection } from "#frontend/connection/BlankConnection.ts";
import { NullRenderSystem } from "#frontend/render/NullRenderSystem.ts";
import { ViewRect } from "#frontend/services/ViewRect.ts";
import { DrawingViewState } from "#frontend/sheets/DrawingViewState.ts";
import { TileAdmin } from "#frontend/tiles/TileAdmin.ts";
import { SpatialViewState } from "#frontend/view/SpatialViewState.ts";
import { StandardView, StandardViewId } from "#frontend/view/StandardView.ts";
import { GridOrientationType } from "#frontend/view/ViewDetails.ts";
import { ViewStatus } from "#frontend/view/ViewStatus.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { YawPitchRollAngles } from "#geometry/matrices/YawPitchRollAngles.ts";
import { CoordSystem } from "./CoordSystem.ts";
import { connectViewports, synchronizeFrusta } from "./connectViewports.ts";
import { OffScreenViewport } from "./OffScreenViewport.ts";

/**
 * Measures 50 by 35 by 14 around the middle (5, 7.5, 7), so mixed-up axes, or a middle taken for
 * the origin, would change the results.
 */
const extents = Range3d.create({ x: -20, y: -10, z: 0 }, { x: 30, y: 25, z: 14 });

// Set once before the first test opens a viewport, and cleared after the last one.
beforeAll(() => AppServices.set({ renderSystem: new NullRenderSystem(), tileAdmin: new TileAdmin() }));
afterAll(() => AppServices.clear());

/**
 * Opens a viewport on a view that is fitted to `extents`. Each call makes its own model and view,
 * so tests can't disturb each other. The view is returned as well, because tests read its pose
 * after moving the viewport.
 */
function openViewport(isCameraOn: boolean, standardView: StandardViewId = StandardViewId.Iso) {
  const model = BlankConnection.create({ name: "test", projectExtents: extents.toJSON() });
  const rotation = StandardView.getStandardRotation(standardView);
  const view = SpatialViewState.createBlank(model, extents.low, extents.diagonal(), rotation);
  // The aspect has to agree with the rectangle below: 800 / 500 = 1.6.
  view.lookAtVolume(extents, 1.6);
  const viewport = OffScreenViewport.create({ view, viewRect: new ViewRect(0, 0, 800, 500) });
  // A camera that fails to turn on stops the test here, rather than letting it pass with a box.
  if (isCameraOn) expect(viewport.turnCameraOn()).toBe(ViewStatus.Success);
  return { view, viewport };
}

// Both kinds of view are needed: scrolling takes a different branch for a camera, and zooming
// scales the depth only for a camera.
describe.each([
  ["a box", false],
  ["a camera", true],
])("with the view of %s", (_, isCameraOn) => {
  test("zooming keeps the point under the cursor, and out again leads back", () => {
    const { viewport, view } = openViewport(isCameraOn);
    const point = Point3d.create(12, -3, 9);
    const before = viewport.worldToView(point);
    const size = viewport.getPixelSizeAtPoint(point);
    const pose = view.savePose();
    for (let i = 0; i < 10; i++) expect(viewport.zoomAbout(0.8, point)).toBe(ViewStatus.Success);
    const after = viewport.worldToView(point);
    // Depth is left out, since only the place on the screen has to stay.
    expect([after.x, after.y]).toEqual([expect.closeTo(before.x, 6), expect.closeTo(before.y, 6)]);
    // Ten steps of 0.8 multiply to about 0.107, so a pixel at the point covers about a ninth of
    // what it did.
    expect(viewport.getPixelSizeAtPoint(point) / size).toBeCloseTo(0.8 ** 10, 6);
    // Each step of 1 / 0.8 = 1.25 undoes one step of 0.8, so only rounding separates the final
    // pose from the first.
    for (let i = 0; i < 10; i++) viewport.zoomAbout(1 / 0.8, point);
    expect(view.savePose().origin.distance(pose.origin)).toBeLessThan(1e-6);
    expect(view.savePose().extents.distance(pose.extents)).toBeLessThan(1e-6);
  });

  test("scrolling moves the view by as many pixels", () => {
    const { viewport, view } = openViewport(isCameraOn);
    const target = view.getTargetPoint();
    const [before, size] = [viewport.worldToView(target), viewport.getPixelSizeAtPoint(target)];
    viewport.scroll({ x: 100, y: 30 });
    const after = viewport.worldToView(target);
    // The view moves by (100, 30), so a fixed point moves the other way on the screen; that is why
    // the difference is before minus after.
    expect([before.x - after.x, before.y - after.y]).toEqual([expect.closeTo(100, 4), expect.closeTo(30, 4)]);
    // Scrolling runs along the view's plane, so the target keeps its distance and its scale.
    expect(viewport.getPixelSizeAtPoint(target)).toBeCloseTo(size, 6);
  });

  test("shows an element whole that lies askew", () => {
    const { viewport } = openViewport(isCameraOn);
    // Long and very thin, so that its turned corners lie far from those of a box along the axes.
    const bbox = Range3d.create({ x: 0, y: 0, z: 0 }, { x: 8, y: 0.1, z: 2 });
    const placement = new Placement3d(Point3d.create(5, 5, 5), YawPitchRollAngles.createDegrees(30, 20, 10), bbox);
    expect(viewport.zoomToPlacements([placement])).toBe(ViewStatus.Success);
    const corners = placement.transform.multiplyPoint3dArray(bbox.corners());
    // Overwrites the corners with their places in the view's unit cube, where 0 to 1 is visible.
    viewport.worldToNpcArray(corners);
    const seen = Range3d.createArray(corners);
    // The smallest of the four margins; above 0, no corner touches or crosses an edge.
    expect(Math.min(seen.low.x, seen.low.y, 1 - seen.high.x, 1 - seen.high.y)).toBeGreaterThan(0);
    // Guards against a fit that is too loose: the longer side has to fill more than 80 % of the
    // view.
    expect(Math.max(seen.xLength(), seen.yLength())).toBeGreaterThan(0.8);
  });
});

test("turning the camera on keeps what lies in the middle as large as it is", () => {
  const { viewport, view } = openViewport(false);
  const before = view.calculateFocusCorners();
  viewport.turnCameraOn();
  expect(view.isCameraOn).toBe(true);
  // Corners are paired by index, so their order has to stay the same too.
  for (const [i, corner] of view.calculateFocusCorners().entries())
    expect(corner.distance(before[i])).toBeLessThan(1e-6);
  expect(viewport.isPointVisibleXY(view.getTargetPoint(), CoordSystem.World, 0.49)).toBe(true);
});

// The grid has steps of 1 and 5. From above, x 3.2 goes to 3, y 3.8 to 5, the nearest multiple of
// 5, and z drops to the plane at 0. In the XZ plane, z 5.1 goes to 5 and y to 0.
test.each([
  ["from above", StandardViewId.Top, GridOrientationType.WorldXY, [3, 5, 0]],
  ["from the front", StandardViewId.Front, GridOrientationType.WorldXZ, [3, 0, 5]],
  ["from the side, where the ground is a line", StandardViewId.Front, GridOrientationType.WorldXY, [3, 5, 0]],
])("points snap to the grid %s", (_, standardView, orientation, expected) => {
  const { viewport, view } = openViewport(false, standardView);
  view.setGridSettings(orientation, { x: 1, y: 5 }, 10);
  const point = Point3d.create(3.2, 3.8, 5.1);
  viewport.pointToGrid(point);
  // Rounding can leave -0, which `toEqual` tells apart from 0; adding 0 turns it into 0.
  expect(point.toArray().map((value) => Math.round(value * 1e6) / 1e6 + 0)).toEqual(expected);
});

test("without a system of their own, people's coordinates begin at the global origin, and in drawings at that of the drawing", () => {
  const globalOrigin = Point3d.create(0.5, 0, 7);
  const model = BlankConnection.create({ name: "test", globalOrigin: globalOrigin.toJSON() });
  const props = { classFullName: "", model: "0x1", code: { spec: "0x1", scope: "0x1" } };
  const drawing = DrawingViewState.createFromProps(
    { viewDefinitionProps: props, categorySelectorProps: props, displayStyleProps: props },
    model,
  );
  const space = SpatialViewState.createBlank(model, Point3d.create(), Point3d.create(10, 10, 10));
  const snapped = [drawing, space].map((view) => {
    // The drawing's props hold no extents, so both views are given the same size here.
    view.setExtents({ x: 10, y: 10, z: 10 });
    view.setGridSettings(GridOrientationType.AuxCoord, { x: 1, y: 1 }, 10);
    const viewport = OffScreenViewport.create({ view, viewRect: new ViewRect(0, 0, 100, 100) });
    const point = Point3d.create(3.1, 2.9, 1);
    viewport.pointToGrid(point);
    return point.toArray();
  });
  // In space the grid starts at (0.5, 0, 7): 3.1 lies 2.6 from 0.5, which rounds to 3 and gives
  // 3.5, and z goes to 7. The drawing's grid starts at zero, so 3.1 gives 3.
  expect(snapped).toEqual([
    [3, 3, 0],
    [3.5, 3, 7],
  ]);
});

test("connected viewports look from the same place, until they are disconnected", () => {
  const viewports = [openViewport(false), openViewport(true), openViewport(false, StandardViewId.Top)].map(
    ({ viewport }) => viewport,
  );
  // Reads the poses anew at each call, so it can be asked again after every move.
  const areTogether = () => viewports.every((viewport) => viewport.view.savePose().equal(viewports[1].view.savePose()));
  const disconnect = connectViewports(viewports, () => synchronizeFrusta);
  // Connecting alone has to bring them together, before any of them moves.
  expect(areTogether()).toBe(true);
  viewports[1].zoomAbout(0.5);
  expect(areTogether()).toBe(true);
  disconnect();
  // Moves one viewport only; the others keep the shared pose if the connection is really gone.
  viewports[2].zoomAbout(0.5);
  expect(areTogether()).toBe(false);
});
