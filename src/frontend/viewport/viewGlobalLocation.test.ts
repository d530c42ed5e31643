/*
 * Checks views of the globe: looking down at a place, turning the earth, flying, and the helpers
 * for distances and areas. Each test starts from a fresh view of a small model placed on the
 * earth, moves it, and reads back where the eye is. The flight runs on a fake clock, so its steps
 * don't depend on real time.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { Cartographic } from "#common/geo/Cartographic.ts";
import { EcefLocation } from "#common/geo/EcefLocation.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { BlankConnection } from "#frontend/connection/BlankConnection.ts";
import { NullRenderSystem } from "#frontend/render/NullRenderSystem.ts";
import { ViewRect } from "#frontend/services/ViewRect.ts";
import { TileAdmin } from "#frontend/tiles/TileAdmin.ts";
import { SpatialViewState } from "#frontend/view/SpatialViewState.ts";
import { StandardView, StandardViewId } from "#frontend/view/StandardView.ts";
import { ViewStatus } from "#frontend/view/ViewStatus.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import { CoordSystem } from "./CoordSystem.ts";
import { OffScreenViewport } from "./OffScreenViewport.ts";
import {
  eyeToCartographicOnGlobe,
  GlobeAnimator,
  metersToRange,
  rangeToCartographicArea,
  viewGlobalLocation,
} from "./viewGlobalLocation.ts";

/**
 * One place lies north of the equator and one south, so a lost sign in the latitude would show.
 */
const munich = Cartographic.fromDegrees({ longitude: 11.58, latitude: 48.14 });
const sydney = Cartographic.fromDegrees({ longitude: 151.2, latitude: -33.87 });
let viewport: OffScreenViewport;
let view: SpatialViewState;

beforeAll(() => AppServices.set({ renderSystem: new NullRenderSystem(), tileAdmin: new TileAdmin() }));
afterAll(() => AppServices.clear());
// Tests move the view, so each gets a new one.
beforeEach(() => {
  // The model is turned against north.
  const ecefLocation = EcefLocation.createFromCartographicOrigin(munich, undefined, Angle.createDegrees(130)).toJSON();
  const model = BlankConnection.create({
    name: "test",
    ecefLocation,
    projectExtents: [
      [0, 0, 0],
      [100, 50, 20],
    ],
  });
  view = SpatialViewState.createBlank(model, { x: 0, y: 0, z: 0 }, { x: 100, y: 50, z: 20 });
  viewport = OffScreenViewport.create({ view, viewRect: new ViewRect(0, 0, 400, 200) });
});

test.each([
  ["with a camera", true],
  ["without one", false],
])("looks down at a place, north up, %s", (_, isCameraOn) => {
  if (isCameraOn) viewport.turnCameraOn();
  for (const center of [munich, sydney]) {
    expect(viewGlobalLocation(viewport, false, 5000, 0, { center })).toBeGreaterThan(0);
    expect(view.isCameraOn).toBe(isCameraOn);
    // Three digits allow 0.0005 degrees, about 55 m in latitude.
    const below = eyeToCartographicOnGlobe(viewport);
    expect(below?.longitudeDegrees).toBeCloseTo(center.longitudeDegrees, 3);
    expect(below?.latitudeDegrees).toBeCloseTo(center.latitudeDegrees, 3);
    const { longitude, latitude } = center;
    // The second place lies 1e-5 radians further north, about 64 m on the ground.
    const [ground, north] = [0, 1e-5].map((angle) =>
      view.cartographicToRoot(new Cartographic(longitude, latitude + angle, 0)),
    );
    // The product is 1 when north points straight up the screen; this tolerance allows just under
    // 2 degrees.
    expect(north && ground?.unitVectorTo(north)?.dotProduct(view.getYVector())).toBeCloseTo(1, 3);
  }
});

test("turning the globe keeps the height, and brings one place to where the other was", () => {
  viewGlobalLocation(viewport, false, 2e6, 0, { center: munich });
  const height = eyeToCartographicOnGlobe(viewport, true)?.height;
  const [from, to] = [munich, Cartographic.fromDegrees({ longitude: 20, latitude: 40 })].map((place) =>
    view.cartographicToRoot(place),
  );
  if (!from || !to) throw new Error("No place on the earth");
  // Has to be read before the globe turns, since it is where `from` should end up.
  const before = viewport.worldToView(to);
  expect(view.moveCameraGlobal(from, to)).toBe(ViewStatus.Success);
  // The view was moved directly, so the viewport must catch up before it can convert points.
  viewport.synchWithView();
  expect(viewport.worldToView(from).distance(before)).toBeLessThan(1);
  // Allows about 5 %. A missing height gives 0 or a huge ratio, and fails.
  expect((eyeToCartographicOnGlobe(viewport, true)?.height ?? 0) / (height ?? 1)).toBeCloseTo(1, 1);
});

test("a flight begins here, ends there, and is high in between", async () => {
  // Only `performance` is faked, so promises and other timers still run.
  vi.useFakeTimers({ toFake: ["performance"] });
  try {
    viewGlobalLocation(viewport, false, undefined, 0, { center: munich });
    // Starts from a tilted view, so the flight also has to turn.
    view.setRotationAboutPoint(StandardView.getStandardRotation(StandardViewId.Iso));
    viewport.synchWithView();
    const before = viewport.getFrustum(CoordSystem.World, false);
    const flight = await GlobeAnimator.create(viewport, { center: sydney });
    // Preparing the flight must leave the viewport where it was.
    expect(viewport.getFrustum(CoordSystem.World, false).isSame(before)).toBe(true);
    // The clock hasn't moved yet, so this first step has to show the start.
    flight?.animate();
    for (const [i, corner] of viewport.getFrustum(CoordSystem.World, false).points.entries())
      expect(corner.distance(before.points[i])).toBeLessThan(1);
    const heights: number[] = [];
    // `animate` returns true at the end. The limit of 100 steps of 200 ms stops a flight that
    // wouldn't end within 20 seconds.
    for (let i = 0; flight && !flight.animate() && i < 100; i++) {
      heights.push(eyeToCartographicOnGlobe(viewport, true)?.height ?? 0);
      vi.advanceTimersByTime(200);
    }
    // Without a flight the list is empty and the maximum is -Infinity, so this fails too.
    expect(Math.max(...heights)).toBeGreaterThan(1e6);
    expect(eyeToCartographicOnGlobe(viewport)?.latitudeDegrees).toBeCloseTo(sydney.latitudeDegrees, 3);
  } finally {
    // Runs even after a failure, so later tests get the real clock.
    vi.useRealTimers();
  }
});

test("ways and areas", () => {
  // No distance gives the lower limit, a very long one the upper, and the middle one 1750, halfway
  // between 500 and 3000.
  expect([metersToRange(0), metersToRange(402_336 * 12), metersToRange(1e12)]).toEqual([500, 1750, 3000]);
  // Low and high are swapped on purpose; the area still has to come out in order.
  const area = rangeToCartographicArea(view, { low: { x: 100, y: 100, z: 0 }, high: { x: 0, y: 0, z: 0 } });
  // Latitudes in radians stay below 1.6, so the fallback of 9 can't be exceeded.
  expect(area?.northeast.latitude).toBeGreaterThan(area?.southwest.latitude ?? 9);
});
