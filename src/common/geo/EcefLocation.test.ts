/*
 * Checks the conversions between geographic places, earth-centred points and model coordinates.
 * The first group compares `Cartographic` with known points on the axes, then sends a grid of
 * places there and back. The second places a model with `EcefLocation` and reads the results
 * through `Cartographic.fromEcef`, so it relies on what the first group establishes.
 */
import { describe, expect, test } from "vitest";
import { Angle } from "#geometry/foundation/Angle.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Cartographic } from "./Cartographic.ts";
import { EcefLocation } from "./EcefLocation.ts";

const equator = 6_378_137;
const pole = 6_356_752.314245179;

describe("Cartographic", () => {
  test.each([
    ["on the equator", [0, 0, 0], [equator, 0, 0]],
    ["above the equator", [90, 0, 100], [0, equator + 100, 0]],
    ["at the pole", [0, 90, 0], [0, 0, pole]],
    ["below the ground", [180, 0, -5000], [-equator + 5000, 0, 0]],
  ])("%s", (_, [longitude, latitude, height], [x, y, z]) => {
    const place = Cartographic.fromDegrees({ longitude, latitude, height });
    expect(place.toEcef().isAlmostEqual({ x, y, z }, 1e-6)).toBe(true);
    // One tolerance serves radians and metres alike: 1e-7 is some 0.6 m along the ground, but a
    // ten-thousandth of a millimetre in height. At the pole `atan2(0, 0)` gives longitude 0, which
    // that row therefore has to use.
    expect(Cartographic.fromEcef({ x, y, z })?.equalsEpsilon(place, 1e-7)).toBe(true);
  });

  test("goes to the earth's coordinates and back everywhere, but for the centre", () => {
    for (let longitude = -175; longitude < 180; longitude += 35)
      for (let latitude = -90; latitude <= 90; latitude += 15)
        for (const height of [-1e5, 0, 8848, 4e7]) {
          const point = Cartographic.fromDegrees({ longitude, latitude, height }).toEcef();
          const back = Cartographic.fromEcef(point)?.toEcef();
          // Comparing points instead of angles keeps the poles in the test, where longitude means
          // nothing.
          expect(back?.distance(point), `${longitude} ${latitude} ${height}`).toBeLessThan(1e-6);
        }
    expect(Cartographic.fromEcef({ x: 0, y: 0, z: 0 })).toBeUndefined();
  });
});

describe("EcefLocation", () => {
  const munich = Cartographic.fromDegrees({ longitude: 11.57, latitude: 48.14, height: 519 });

  test("puts a point of the model at its place, with north where the angle says", () => {
    const location = EcefLocation.createFromCartographicOrigin(
      munich,
      Point3d.create(10, 20, 3),
      Angle.createDegrees(90),
    );
    // A failed conversion becomes the zero place, so the expectations below fail instead of a
    // member access throwing.
    const placeOf = (x: number, y: number, z: number) =>
      Cartographic.fromEcef(location.getTransform().multiplyXYZ(x, y, z)) ?? Cartographic.createZero();
    expect(placeOf(10, 20, 3).equalsEpsilon(munich, 1e-6)).toBe(true);
    // North is along x: there the latitude grows, and nothing else.
    expect(placeOf(110, 20, 3).latitudeDegrees).toBeGreaterThan(munich.latitudeDegrees + 0.0008);
    // The 100 m along x are about 0.0009° of latitude, hence the bound of 0.0008 above; a wrong
    // turn of the model would show up here as a change of longitude.
    expect(placeOf(110, 20, 3).longitude).toBeCloseTo(munich.longitude, 9);
    expect(placeOf(10, 20, 103).height).toBeCloseTo(619, 6);
    // The earth's centre is given in model coordinates, so it is measured from the model point
    // that sits at the place.
    expect(location.earthCenter.distance(Point3d.create(10, 20, 3))).toBeCloseTo(munich.toEcef().magnitude(), 5);
  });

  test("comes back from JSON, and differs by each of its members", () => {
    const location = EcefLocation.createFromCartographicOrigin(munich);
    const json = location.toJSON();
    expect(new EcefLocation(json).isAlmostEqual(location)).toBe(true);
    expect(
      EcefLocation.createFromTransform(location.getTransform()).getTransform().isAlmostEqual(location.getTransform()),
    ).toBe(true);
    // Each change replaces one member and leaves the others, so a comparison that skipped that
    // member would fail here.
    for (const change of [{ cartographicOrigin: undefined }, { xVector: [1, 0, 0] }, { orientation: { yaw: 1 } }])
      expect(new EcefLocation({ ...json, ...change }).isAlmostEqual(location), JSON.stringify(change)).toBe(false);
    expect(new EcefLocation({ origin: [0, 0, 0], orientation: {} }).isValid).toBe(false);
  });
});
