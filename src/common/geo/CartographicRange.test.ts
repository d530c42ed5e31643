/*
 * Checks which part of the earth a model's box covers, mostly where longitudes are awkward: across
 * the date line and near the poles. The boxes are given in local metres and put on the earth by an
 * `EcefLocation`.
 */
import { describe, expect, test } from "vitest";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { Cartographic } from "./Cartographic.ts";
import { CartographicRange } from "./CartographicRange.ts";
import { EcefLocation } from "./EcefLocation.ts";

/** The range of a box of 2 km around a place in degrees. */
function createAround(longitude: number, latitude: number): CartographicRange {
  const place = Cartographic.fromDegrees({ longitude, latitude });
  const location = EcefLocation.createFromCartographicOrigin(place, Point3d.create(), undefined);
  return new CartographicRange(new Range3d(-1000, -1000, 0, 1000, 1000, 50), location.getTransform());
}

describe("CartographicRange", () => {
  // Each row has the box's centre, a place inside and one outside, in degrees. At latitude 10,
  // 1000 m are about 0.009° of longitude, so the second box ends near 180.008 and holds -179.995,
  // which is 180.005.
  test.each([
    ["in a town", [11.58, 48.14], [11.59, 48.135], [11.6, 48.14]],
    ["beyond the date line", [179.999, 10], [-179.995, 10], [179.98, 10]],
    ["around a pole", [0, 90], [-120, 89.995], [0, 89.9]],
    ["beside a pole, with the pole in it", [30, -89.995], [-150, -89.998], [30, -89.9]],
  ])("%s", (_, [x, y], inside, outside) => {
    const range = createAround(x, y);
    const has = ([longitude, latitude]: readonly number[]) =>
      range.contains(Cartographic.fromDegrees({ longitude, latitude }));
    expect([has(inside), has(outside)]).toEqual([true, false]);
  });

  test("meets others across the date line", () => {
    const range = createAround(179.999, 10);
    // The centres lie 0.002°, 0.029° and about 180° apart, and two boxes meet only below some
    // 0.018°.
    const meets = [-179.999, 179.97, 0].map((longitude) => range.intersects(createAround(longitude, 10)));
    expect(meets).toEqual([true, false, false]);
  });

  test("is empty for an empty box", () => {
    // The origin is far from the earth's centre, so the emptiness comes from the null box alone.
    const empty = new CartographicRange(
      new Range3d(),
      new EcefLocation({ origin: [7e6, 0, 0], orientation: {} }).getTransform(),
    );
    expect([empty.area.isNull, empty.intersects(empty)]).toEqual([true, false]);
  });
});
