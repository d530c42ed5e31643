/*
 * Checks the conversions and view depths of a map surface against numbers worked out by hand, and
 * the height queries against a stub with fixed answers. The tests share one blank connection
 * placed in Munich, whose x, y and z run east, north and up. In the views that `lookFrom` builds,
 * depth is simply z when looking down and -y when looking north.
 */
import { describe, expect, test, vi } from "vitest";
import { GlobeMode } from "#common/display/BackgroundMapSettings.ts";
import { Frustum } from "#common/frustum/Frustum.ts";
import { Cartographic } from "#common/geo/Cartographic.ts";
import { EcefLocation } from "#common/geo/EcefLocation.ts";
import { BlankConnection } from "#frontend/connection/BlankConnection.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Range1d } from "#geometry/foundation/Range1d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { getHeightAverage, getHeightRange } from "./getHeightRange.ts";
import { MapGeometry } from "./MapGeometry.ts";

const munich = Cartographic.fromDegrees({ longitude: 11.58, latitude: 48.14, height: 520 });
const varnix = BlankConnection.create({
  name: "site",
  ecefLocation: EcefLocation.createFromCartographicOrigin(munich).toJSON(),
});
// Set before a geometry is made, as its constructor reads the extents.
varnix.projectExtents = new Range3d(0, 0, 0, 200, 100, 20);

/** What a camera sees that looks in a direction over 10,000 km, with a lens of 53°. */
function lookFrom(eye: Point3d, direction: "down" | "north"): Frustum {
  const frustum = new Frustum();
  // Bit 0 of the index is right, bit 1 is up, and the first four corners are the far ones. The
  // view is as wide as it is distant, so half the lens is atan(0.5), about 26.6°, and the sides
  // meet in `eye`.
  for (const [index, corner] of frustum.points.entries()) {
    const distance = index < 4 ? 1e7 : 1;
    const [x, y] = [((index & 1) - 0.5) * distance, (((index >> 1) & 1) - 0.5) * distance];
    if (direction === "down") corner.set(eye.x + x, eye.y + y, eye.z - distance);
    else corner.set(eye.x + x, eye.y + distance, eye.z + y);
  }
  return frustum;
}

describe.each([
  // The model's ground is 520 m above the ellipsoid. A plane is put at a height of the model.
  ["globe", GlobeMode.Ellipsoid, 520],
  ["plane", GlobeMode.Plane, 0],
])("the %s", (_, globeMode, bias) => {
  // With a bias of 520 the ellipsoid passes through about z = 0 of the model, as the plane does
  // with 0, so the same expectations hold for both.
  const geometry = new MapGeometry(bias, globeMode, varnix);

  test("has places and points that lead to each other, and agrees with the model's own place", () => {
    for (const point of [Point3d.create(100, 50, 0), Point3d.create(-700, 900, 35)]) {
      const place = geometry.dbToCartographic(point);
      expect(geometry.cartographicToDb(place).distance(point)).toBeLessThan(1e-6);
      // `own` has a height of about 520 m at z = 0, while the geometry counts from its surface. So
      // `point.z` takes the place of that height.
      const own = varnix.spatialToCartographicFromEcef(point);
      expect(place.equalsEpsilon({ ...own.toJSON(), height: point.z }, 0.2)).toBe(true);
      expect(
        geometry.cartographicToDb(new Cartographic(own.longitude, own.latitude, 0)).distanceXY(point),
      ).toBeLessThan(1);
      expect(geometry.getPointHeight(point)).toBeCloseTo(place.height, 0);
    }
  });

  test("is seen by cameras from its nearest point to the horizon", () => {
    const flat = Range1d.createXX(0, 0);
    const above = geometry.getFrustumDepthRange(lookFrom(Point3d.create(100, 50, 1000), "down"), flat);
    expect(above.high).toBeCloseTo(0, -1);
    const ahead = geometry.getFrustumDepthRange(lookFrom(Point3d.create(100, 0, 1000), "north"), flat);
    // 113 km away; the lower edge of the view meets the ground after 2 km.
    expect(-ahead.high).toBeCloseTo(2000, -2);
    // √(1000² + 2 · 1000 · 6,378,137) m is about 112.9 km; a precision of -1 allows 5 km either
    // way.
    expect(-ahead.low / 1000).toBeCloseTo(113, -1);
    const hills = geometry.getFrustumDepthRange(
      lookFrom(Point3d.create(100, 50, 1000), "down"),
      Range1d.createXX(-100, 200),
    );
    expect(hills.length()).toBeGreaterThan(299);
  });

  test("is seen without a camera down to the lower edge, where the view's own volume begins below the ground", () => {
    const towardsViewer = Vector3d.create(0, -0.6, 0.8);
    const up = Vector3d.create(0, 0.8, 0.6);
    const frustum = new Frustum();
    // Along the upper edge z is 500 · 0.6 + 0.8 · t, which is 0 at t = -375. The volume only spans
    // t from -100 to 100, so the ground has to be found beyond its ends.
    for (const [index, corner] of frustum.points.entries())
      Point3d.create((index & 1) * 1000, 0, 0)
        .plusScaled(up, index & 2 ? 500 : -500)
        .plusScaled(towardsViewer, index & 4 ? 100 : -100, corner);
    const depths = geometry.getFrustumDepthRange(frustum, Range1d.createXX(0, 0));
    // At both edges the ground is 500 m up or down the view: 375 m along its axis.
    expect(depths.high).toBeCloseTo(375, 0);
    // Tiles of the globe lie a little below it.
    expect(depths.low).toBeCloseTo(-375, -1);
  });

  test("is seen into the corners of a view, also where a flat tile lies below it there", () => {
    const { low } = geometry.getFrustumDepthRange(
      lookFrom(Point3d.create(0, 0, 13_000), "down"),
      Range1d.createXX(0, 0),
    );
    // From 13 km the view reaches 6,500 m to each side, so its corner is halfway between these
    // places. On the globe, the straight line between them passes there about 13 m below z = 0,
    // the round ground only about 7 m.
    const [middle, outside] = [0, 13_000].map((distance) => {
      const place = geometry.dbToCartographic({ x: distance, y: distance, z: 0 });
      place.height = 0;
      return geometry.cartographicToDb(place);
    });
    expect(middle.interpolate(0.5, outside).z).toBeGreaterThan(low - 1e-6);
  });
});

test("a view of the whole globe begins before it, also between the rays that look for it", () => {
  const geometry = new MapGeometry(520, GlobeMode.Ellipsoid, varnix);
  const eye = geometry.cartographicToDb(Cartographic.fromDegrees({ longitude: 3, latitude: 40, height: 2e7 }));
  const frustum = lookFrom(Point3d.create(eye.x + 1e6, eye.y - 7e5, eye.z), "down");
  const depths = geometry.getFrustumDepthRange(frustum, Range1d.createXX(0, 0));
  expect(depths.high).toBeCloseTo(geometry.globeOrigin.z + 6_370_000, -5);
  // Sine and cosine spread the places over ±1 radian without chance, so a failure can be repeated.
  // None may lie nearer to the viewer than the depth found.
  for (let i = 0; i < 500; i++) {
    const place = new Cartographic(Math.sin(i), Math.cos(i * i), 0);
    expect(geometry.cartographicToDb(place).z).toBeLessThanOrEqual(depths.high + 0.01);
  }
});

test("the heights around a project come from whoever knows the ground", async () => {
  const getHeights = vi.fn(async () => [510, 540, 516]);
  const provider = { getHeight: async () => 0, getHeights };
  const range = await getHeightRange(provider, varnix);
  expect([range.low, range.high]).toEqual([510, 540]);
  expect(await getHeightAverage(provider, varnix)).toBe(522);
  // The range is asked for first, from about 1 km west of the project; the average starts at its
  // western edge, 11.58°.
  expect(getHeights.mock.calls.flat()).toMatchObject([
    { low: { x: expect.closeTo(11.5666, 3) } },
    { low: { x: expect.closeTo(11.58, 3) } },
  ]);
  expect(await getHeightAverage({ getHeight: provider.getHeight }, varnix)).toBe(0);
  expect((await getHeightRange(provider, BlankConnection.create({ name: "nowhere" }))).isNull).toBe(true);
});
