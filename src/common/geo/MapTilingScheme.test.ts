/*
 * Runs the same checks over four tiling schemes, which differ in projection and in the pole where
 * row 0 lies, and then tests the quadtree of rectangles. The scheme tests take places to
 * fractions, to a tile and back, look at the edges of the grid, and compare the flat map with the
 * curved earth near a project.
 */
import { describe, expect, test } from "vitest";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { Cartographic } from "./Cartographic.ts";
import { EcefLocation } from "./EcefLocation.ts";
import { MapCartoRectangle } from "./MapCartoRectangle.ts";
import { GeographicTilingScheme, WebMercatorTilingScheme } from "./MapTilingScheme.ts";
import { type LevelRectangle, putRectangleInQuadtree, QuadTreeNode } from "./QuadTreeNode.ts";

const schemes = {
  "geographic, rows from the south": new GeographicTilingScheme(),
  "geographic, rows from the north": new GeographicTilingScheme(2, 1, true),
  "Mercator, rows from the north": new WebMercatorTilingScheme(),
  "Mercator, rows from the south": new WebMercatorTilingScheme(1, 1, false),
};

describe.each(Object.entries(schemes))("%s", (_, scheme) => {
  test("has every place within one tile of a level, whose fractions lead back to it", () => {
    // In radians. The latitudes stay within 1.4, about 80°, because the Web Mercator square ends
    // near 85°.
    for (const [longitude, latitude] of [
      [-3.1, -1.4],
      [0.1, 0.2],
      [3.1, 1.4],
    ]) {
      const { x, y } = scheme.cartographicToFraction(latitude, longitude);
      const place = scheme.fractionToCartographic(x, y, undefined, 7);
      expect(place.equalsEpsilon({ longitude, latitude, height: 7 }, 1e-12)).toBe(true);
      // Longitude 3.1 has the fraction 0.9934, which in 16 columns gives 15.89 and so column 15,
      // the last one.
      const column = Math.floor(x * scheme.getNumberOfXTilesAtLevel(4));
      const row = Math.floor(y * scheme.getNumberOfYTilesAtLevel(4));
      const rectangle = scheme.tileXYToRectangle(column, row, 4);
      expect(rectangle.containsXY(longitude, latitude)).toBe(true);
      // For longitude 3.1 this column lies past the last one; its west edge is still expected
      // where the tile before it ends.
      const corner = scheme.tileXYToRectangle(column + 1, row, 4);
      expect(corner.west).toBeCloseTo(rectangle.east, 12);
    }
  });

  test("begins at the pole that row 0 lies at, and has the whole earth above level 0", () => {
    const edge = scheme.yFractionToLatitude(0);
    expect(Math.sign(edge)).toBe(scheme.rowZeroAtNorthPole ? 1 : -1);
    // The Mercator grid ends short of the pole, so there this expects the pole itself to be held
    // to the edge.
    expect(scheme.latitudeToYFraction((Math.sign(edge) * Math.PI) / 2)).toBeCloseTo(0, 12);
    expect(scheme.tileXYToRectangle(0, 0, -1)).toEqual(MapCartoRectangle.createMaximum());
  });

  test("lays the ground around a project flat", () => {
    const origin = Cartographic.fromDegrees({ longitude: 11.58, latitude: 48.14, height: 500 });
    const ecefToDb = EcefLocation.createFromCartographicOrigin(origin).getTransform().inverse();
    if (!ecefToDb) throw new Error("The location has no inverse");
    const extents = new Range3d(-100, -100, 0, 300, 100, 50);
    // The project lies 500 m above the ellipsoid, so an elevation of -500 in its coordinates puts
    // the map on the ellipsoid.
    const transform = scheme.computeMercatorFractionToDb(ecefToDb, -500, extents, false);
    for (const point of [Point3d.create(100, 0, -500), Point3d.create(400, -300, -500)]) {
      const place = Cartographic.fromEcef(ecefToDb.multiplyInversePoint3d(point) ?? point) ?? origin;
      const { x, y } = scheme.cartographicToFraction(place.latitude, place.longitude);
      // At 500 m from the origin a flat plane parts from the earth by about 500² / (2 × 6,371,000)
      // = 0.02 m, so 0.05 m leaves room for the curve.
      expect(transform.multiplyXYZ(x, y, 0).distance(point)).toBeLessThan(0.05);
    }
  });
});

test("a quadtree keeps each rectangle at the smallest tile around it, and knows the finest level of a place", () => {
  const createRectangle = (level: number, ...sides: [number, number, number, number]): LevelRectangle =>
    Object.assign(MapCartoRectangle.fromDegrees(...sides), { level });
  const root = new QuadTreeNode(new WebMercatorTilingScheme(), undefined, -1, 0, 0);
  const [north, middle, small, twin] = [
    createRectangle(3, 10, 10, 170, 80),
    createRectangle(2, -10, 10, 10, 20),
    createRectangle(9, 91, 1, 100, 10),
    createRectangle(9, 91, 1, 99, 9),
  ];
  for (const rectangle of [north, middle, small, twin]) putRectangleInQuadtree(1, root, rectangle);
  // `middle` crosses longitude 0, where the root is divided, so no child can hold it. `north`
  // crosses 90° and stops one step further down.
  expect([...root.rectangles]).toEqual([middle]);
  expect([...root.ne.rectangles]).toEqual([north]);
  expect([...root.ne.se.rectangles]).toHaveLength(2);
  const getLevel = (longitude: number, latitude: number) =>
    root.findMaximumLevel((longitude * Math.PI) / 180, (latitude * Math.PI) / 180);
  // At (95, 5) the level 9 rectangles apply, since `north` begins at latitude 10; (15, 15) lies
  // only in `north`, (0, 15) only in `middle`, and (0, -15) in none, which gives -1.
  expect([getLevel(95, 5), getLevel(15, 15), getLevel(0, 15), getLevel(0, -15)]).toEqual([9, 3, 2, -1]);
});
