/*
 * Checks how a viewport maps points between the world, the unit cube and its pixels, once for a
 * box-shaped view and once for a camera. A null render system stands in for the graphics card, so
 * the results are numbers and not pictures. Each test opens its own view and viewport around the
 * same extents, and they share only the services, which must be set before a viewport is made
 * because its constructor registers with the tile administrator.
 */
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { AppServices } from "#frontend/AppServices.ts";
import { BlankConnection } from "#frontend/connection/BlankConnection.ts";
import { NullRenderSystem } from "#frontend/render/NullRenderSystem.ts";
import { ViewRect } from "#frontend/services/ViewRect.ts";
import { TileAdmin } from "#frontend/tiles/TileAdmin.ts";
import { SpatialViewState } from "#frontend/view/SpatialViewState.ts";
import { StandardView, StandardViewId } from "#frontend/view/StandardView.ts";
import { ViewStatus } from "#frontend/view/ViewStatus.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { CoordSystem } from "./CoordSystem.ts";
import { OffScreenViewport } from "./OffScreenViewport.ts";

const extents = Range3d.create({ x: -20, y: -10, z: 0 }, { x: 30, y: 25, z: 14 });

beforeAll(() => AppServices.set({ renderSystem: new NullRenderSystem(), tileAdmin: new TileAdmin() }));
afterAll(() => AppServices.clear());

function openViewport(isCameraOn: boolean, rect = new ViewRect(0, 0, 800, 500)) {
  const model = BlankConnection.create({ name: "test", projectExtents: extents.toJSON() });
  const rotation = StandardView.getStandardRotation(StandardViewId.Iso);
  const view = SpatialViewState.createBlank(model, extents.low, extents.diagonal(), rotation);
  if (isCameraOn) {
    // The centre is (5, 7.5, 7), so the eye is at (-55, -52.5, 67), about 104 away. The corners
    // are only some 31 from the centre, which leaves the whole box in front of the eye.
    const eyePoint = extents.center.plusScaled(Vector3d.create(-1, -1, 1), 60);
    expect(view.lookAt({ eyePoint, targetPoint: extents.center, upVector: Vector3d.unitZ() })).toBe(ViewStatus.Success);
  }
  const viewport = OffScreenViewport.create({ view, viewRect: rect });
  return { view, viewport };
}

describe.each([
  ["a box", false],
  ["a camera", true],
])("the view of %s", (_, isCameraOn) => {
  test("takes points from the world to pixels and back", () => {
    const { viewport } = openViewport(isCameraOn);
    const random = seededRandom(9);
    for (let i = 0; i < 100; i++) {
      const point = extents.fractionToPoint(random.next(), random.next(), random.next());
      // The third way mixes both kinds of arithmetic: `npcToView` works from the rectangle,
      // `viewToWorld` from the matrix. It fails if they disagree, for instance on y, which grows
      // upwards in the cube but downwards in pixels.
      for (const [there, back] of [
        [viewport.worldToView(point), viewport.viewToWorld(viewport.worldToView(point))],
        [viewport.worldToNpc(point), viewport.npcToWorld(viewport.worldToNpc(point))],
        [
          viewport.npcToView(viewport.worldToNpc(point)),
          viewport.viewToWorld(viewport.npcToView(viewport.worldToNpc(point))),
        ],
      ]) {
        expect(back.distance(point)).toBeLessThan(1e-6);
        // All of the project is in front of the eye and not cut off.
        expect(there.z).toBeGreaterThan(0);
        expect(there.z).toBeLessThan(1);
      }
    }
  });

  test("fits everything into any window, and stays as it is in one without size", () => {
    for (const [width, height] of [
      [800, 500],
      [200, 900],
      [1500, 90],
    ]) {
      const { view, viewport } = openViewport(isCameraOn, new ViewRect(0, 0, width, height));
      expect(view.lookAtVolume(extents, viewport.viewRect.aspect)).toBe(ViewStatus.Success);
      viewport.synchWithView();
      // The padding is a part of each side: in the window of 1500 by 90, corners must stay 15
      // pixels from the left and right, but only 0.9 from the top and bottom.
      for (const corner of extents.corners())
        expect(viewport.isPointVisibleXY(corner, CoordSystem.World, 0.01)).toBe(true);
      const before = viewport.getFrustum(CoordSystem.World, false);
      // No viewing space can be made for an empty rectangle, so this frame must leave the view
      // itself untouched for the frustum to come back.
      viewport.setRect(new ViewRect());
      viewport.renderFrame();
      viewport.setRect(new ViewRect(0, 0, width, height));
      viewport.renderFrame();
      expect(viewport.getFrustum(CoordSystem.World, false).isSame(before)).toBe(true);
    }
  });

  test("shows the grid down to the lower edge as soon as it is switched on, from however far away", () => {
    const { view, viewport } = openViewport(isCameraOn);
    viewport.zoom(undefined, 10);
    // Sets the depths up without the grid first, so that the next frame has to work them out anew
    // for the flag alone.
    viewport.renderFrame();
    view.displayStyle.viewFlags = view.displayStyle.viewFlags.with("grid", true);
    viewport.renderFrame();
    const [near, far] = [0.2, 0.8].map((z) => viewport.npcToWorld({ x: 0.5, y: 0.01, z }));
    // Follows the line of sight to the ground, at height 0. With heights of -30 and 90 the
    // fraction is -30 / -120 = 0.25, and -30 + 0.25 * 120 = 0.
    const seen = near.interpolate(near.z / (near.z - far.z), far);
    expect(seen.z).toBeCloseTo(0, 3);
    expect(viewport.worldToNpc(seen).z).toBeGreaterThan(0);
    expect(viewport.worldToNpc(seen).z).toBeLessThan(1);
  });

  test("a pixel is as wide as two points a pixel apart", () => {
    const { viewport } = openViewport(isCameraOn);
    const point = Point3d.create(3, 4, 5);
    const seen = viewport.worldToView(point);
    // Keeps the depth of the first point, since with a camera the width of a pixel depends on it.
    const next = viewport.viewToWorld({ x: seen.x + 1, y: seen.y, z: seen.z });
    expect(viewport.getPixelSizeAtPoint(point)).toBeCloseTo(next.distance(point), 9);
  });
});
