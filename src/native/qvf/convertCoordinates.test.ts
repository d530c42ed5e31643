/*
 * Checks that model coordinates turn into longitude, latitude and height and back, and that what
 * can't be converted gets the right status. Tests that need a model open one of their own, store a
 * place or a coordinate system in its properties, convert points and close it, so nothing passes
 * from one test to the next. The remaining ones ask `CoordinateSystem` and `findSystemDefinition`
 * directly, where accuracy or the choice of a datum shift matters.
 */
import { assert, describe, expect, test } from "vitest";
import { Cartographic } from "#common/geo/Cartographic.ts";
import { EcefLocation } from "#common/geo/EcefLocation.ts";
import { GeoCoordStatus } from "#common/geo/GeoCoordStatus.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { openModelFile } from "#native/entosql/testing/tinyModel.ts";
import { CoordinateSystem, findSystemDefinition } from "./CoordinateSystem.ts";

test("points go to the earth and back once the model has a place there", () => {
  const { db, close } = openModelFile();
  const points = [
    [0, 0, 0],
    [1200, -300, 25],
  ];
  // Asks the model anew at each call, so the same points give other results once a place is
  // stored.
  const toEarth = (target = "WGS84") =>
    db.getGeoCoordinatesFromVarnixCoordinates({ target, varnixCoords: points }).geoCoords;
  // Without a place the points come back unchanged, each with a status that says why.
  expect(toEarth()).toEqual(points.map((p) => ({ p, s: GeoCoordStatus.NoGCSDefined })));

  const place = Cartographic.fromDegrees({ longitude: 11.5, latitude: 48.1, height: 520 });
  db.updateVarnixProps({ ecefLocation: EcefLocation.createFromCartographicOrigin(place).toJSON() });
  const places = toEarth().map(({ p }) => p);
  // The first point is the model's origin, so it has to land on the stored place itself.
  expect(Point3d.fromJSON(places[0]).isAlmostEqual({ x: 11.5, y: 48.1, z: 520 })).toBe(true);
  const back = db.getVarnixCoordinatesFromGeoCoordinates({ source: "WGS84", geoCoords: places }).varnixCoords;
  for (const [i, { p, s }] of back.entries()) {
    expect(s).toBe(GeoCoordStatus.Success);
    expect(Point3d.fromJSON(p).distance(Point3d.fromJSON(points[i]))).toBeLessThan(1e-6);
  }
  // A place on the earth isn't enough for a target on another datum given by this name.
  expect(toEarth("NAD27")[0].s).toBe(GeoCoordStatus.NoDatumConverter);
  close();
});

// Expected coordinates are in metres, also for the system in feet, because `CoordinateSystem`
// strips the units from its definition. The Norwegian point tests the wide margin of UTM zones:
// 30.05° is 12.05° beyond the zone's border at 18°, within the 15° allowed. Code 26710 occurs
// twice because its datum shift depends on the region.
describe("a surveyor's system", () => {
  // Worked out with PROJ 9.5.1.
  test.each([
    ["UTM zone 32N", 25832, [691928.0856, 5335080.2091], [11.58, 48.14]],
    ["UTM zone 33N in the far east of Norway", 25833, [1076794.3654, 7807336.5323], [30.05, 69.73]],
    ["Lambert-93", 2154, [652469.0227, 6862035.2594], [2.3522, 48.8566]],
    ["Web Mercator", 3857, [1113194.9079, 5311971.8469], [10, 43]],
    ["New Zealand Transverse Mercator", 2193, [1749045.8029, 5427521.3834], [174.78, -41.29]],
    ["RD New, on an ellipsoid that is turned", 28992, [136687.4934, 455782.6104], [5.12, 52.09]],
    ["UTM of 1927 in Canada", 26710, [492853.3191, 5482839.2316], [-123.1, 49.5]],
    ["UTM of 1927 in California", 26710, [759892.8628, 4320866.5235], [-120, 39]],
    [
      "Krovak, which counts to the south and the west",
      5513,
      [-742860.0835, -1042721.3635],
      [14.420000002, 50.0900000108],
    ],
    ["New York Long Island, in feet", 2263, [299493.0044, 60634.7127], [-74.006, 40.7127]],
  ])("%s", (_, epsg, [x, y], [longitude, latitude]) => {
    const { db, close } = openModelFile();
    // Models keep small numbers.
    const globalOrigin = { x: 100 - x, y: 200 - y, z: 0 };
    // Moves the surveyed point to (100, 200) in the model: for x = 691928.0856 the origin is
    // -691828.0856, and 100 minus that gives x again.
    db.updateVarnixProps({ globalOrigin, geographicCoordinateSystem: { horizontalCRS: { epsg } } });
    const [{ p, s }] = db.getGeoCoordinatesFromVarnixCoordinates({
      target: "",
      varnixCoords: [[100, 200, 7]],
    }).geoCoords;
    const place = Point3d.fromJSON(p);
    // Eight digits allow 5e-9 degrees, about half a millimetre on the ground. The height stays 7
    // since no vertical system is given.
    expect([s, place.x, place.y, place.z]).toEqual([
      GeoCoordStatus.Success,
      expect.closeTo(longitude, 8),
      expect.closeTo(latitude, 8),
      7,
    ]);
    // The place on the earth follows, for maps and the sun.
    const location = new EcefLocation(db.getVarnixProps().ecefLocation ?? { origin: [0, 0, 0], orientation: {} });
    const ecef = Cartographic.fromDegrees({ longitude: place.x, latitude: place.y, height: 0 }).toEcef();
    expect(location.getTransform().multiplyXYZ(100, 200, 0).distance(ecef)).toBeLessThan(0.01);
    close();
  });

  test("says where a model lies if an older version knew it worse or not at all, unless people have set the place", () => {
    const { db, close } = openModelFile();
    db.updateVarnixProps({
      globalOrigin: { x: -136687, y: -455782, z: 0 },
      geographicCoordinateSystem: { horizontalCRS: { epsg: 28992 } },
    });
    const findPlace = () =>
      new EcefLocation(db.getVarnixProps().ecefLocation ?? { origin: [0, 0, 0], orientation: {} });
    // The place as computed from the system and the global origin, before anything else was
    // stored.
    const right = findPlace();
    const { origin, orientation, xVector, yVector } = right.toJSON();
    const wrong = { origin: right.origin.plus({ x: 100, y: 100, z: 100 }).toJSON(), orientation, xVector, yVector };
    // A place that is right, one moved by 100 m along each axis, and none at all must lead to the
    // same result.
    for (const ecefLocation of [{ origin, orientation, xVector, yVector }, wrong, undefined]) {
      db.updateVarnixProps({ ecefLocation });
      expect(findPlace().isAlmostEqual(right)).toBe(true);
    }
    // This lies more than 10 km from the computed place and is still kept, unlike the one above
    // that was only some 170 m off.
    const set = EcefLocation.createFromCartographicOrigin(Cartographic.fromDegrees({ longitude: 5, latitude: 52 }));
    db.updateVarnixProps({ ecefLocation: set.toJSON() });
    expect(findPlace().isAlmostEqual(set)).toBe(true);
    close();
  });

  test("leaves a place to a few metres that another program may have computed better", () => {
    const { db, close } = openModelFile();
    const geographicCoordinateSystem = { horizontalCRS: { epsg: 26710 } };
    db.updateVarnixProps({ globalOrigin: { x: -759892, y: -4320866, z: 0 }, geographicCoordinateSystem });
    const { origin, orientation, xVector, yVector } = new EcefLocation(
      db.getVarnixProps().ecefLocation ?? { origin: [0, 0, 0], orientation: {} },
    ).toJSON();
    // Metres by which the stored place is moved, and whether it survives that.
    for (const [distance, isKept] of [
      [10, true],
      [200, false],
    ] as const) {
      // Starts from the first computed origin each time, so the distances don't add up.
      const moved = Point3d.fromJSON(origin).plusXYZ(distance, 0, 0);
      db.updateVarnixProps({ ecefLocation: { origin: moved.toJSON(), orientation, xVector, yVector } });
      const found = Point3d.fromJSON(db.getVarnixProps().ecefLocation?.origin);
      expect(found.distance(moved) < 0.001).toBe(isKept);
      // What is converted lies there too.
      const request = { target: "WGS84", varnixCoords: [[0, 0, 0]] };
      const [{ p }] = db.getGeoCoordinatesFromVarnixCoordinates(request).geoCoords;
      const { x: longitude, y: latitude } = Point3d.fromJSON(p);
      const place = Cartographic.fromEcef(found);
      // Whichever place won, conversion has to agree with it; six digits are about 5 cm.
      expect([longitude, latitude]).toEqual([
        expect.closeTo(place?.longitudeDegrees ?? 0, 6),
        expect.closeTo(place?.latitudeDegrees ?? 0, 6),
      ]);
      const back = db.getVarnixCoordinatesFromGeoCoordinates({ source: "WGS84", geoCoords: [p] }).varnixCoords[0].p;
      expect(Point3d.fromJSON(back).magnitude()).toBeLessThan(0.001);
    }
    close();
  });

  test("is less exact outside of the region that its shift was made for", () => {
    const system = CoordinateSystem.find({ horizontalCRS: { epsg: 21413 } });
    // `find` may also return a status or `undefined`; this narrows the type for the calls below.
    assert(system instanceof CoordinateSystem);
    const accuracyAt = (x: number, y: number) => {
      // `around` takes a point in the system's own coordinates, so the degrees are projected
      // first. A number here is a status, not a point.
      const point = system.fromGeographic({ x, y, z: 0 });
      return typeof point === "number" ? point : system.around(point).accuracy;
    };
    // The first shift whose area holds the place counts, or else the last, so three degrees of
    // longitude can change the accuracy.
    expect(accuracyAt(78, 39), "in the Tarim basin").toBe(1);
    expect(accuracyAt(75, 39), "west of it").toBeGreaterThan(10);
  });

  test("refuses what lies outside, and what takes grids that aren't there", () => {
    const { db, close } = openModelFile();
    const statusOf = (epsg: number, geoCoords = [[11.58, 48.14, 0]], source = {}) => {
      db.updateVarnixProps({ geographicCoordinateSystem: { horizontalCRS: { epsg } }, ecefLocation: undefined });
      const request = { source: { horizontalCRS: { epsg: 4326 }, ...source }, geoCoords };
      return db.getVarnixCoordinatesFromGeoCoordinates(request).varnixCoords[0].s;
    };
    expect(statusOf(25832)).toBe(GeoCoordStatus.Success);
    // Zone 1 begins at -180°. With the margin, 179.9 + 180 + 15 = 374.9 wraps to 14.9, which is
    // inside; without wrapping it would be far to the east.
    expect(statusOf(32601, [[179.9, 52, 0]]), "just across the date line").toBe(GeoCoordStatus.Success);
    expect(statusOf(25832, [[-70, 40, 0]])).toBe(GeoCoordStatus.OutOfUsefulRange);
    // Only definitions that demand a grid are refused; one marked as optional with `@` passes.
    expect(statusOf(27700, [[-0.13, 51.5, 0]]), "good to 2 m without its grid").toBe(GeoCoordStatus.Success);
    expect(statusOf(2200, [[-66, 46, 0]]), "New Brunswick, 1977").toBe(GeoCoordStatus.NoDatumConverter);
    close();
  });

  test("may be turned, scaled and moved for a site", () => {
    const { db, close } = openModelFile();
    const [x, y] = [691928.0856, 5335080.2091];
    const scale = 1.0005;
    // Turning by 90° and scaling takes (x, y) to (-scale * y, scale * x). These translations
    // cancel both terms and leave (1000, 0), and the height becomes 520 - 500 = 20.
    const helmert2DWithZOffset = { translationX: scale * y + 1000, translationY: -scale * x, translationZ: -500 };
    db.updateVarnixProps({
      geographicCoordinateSystem: {
        horizontalCRS: { epsg: 25832 },
        additionalTransform: { helmert2DWithZOffset: { ...helmert2DWithZOffset, rotDeg: 90, scale } },
      },
    });
    const request = { source: "WGS84", geoCoords: [[11.58, 48.14, 520]] };
    const [{ p }] = db.getVarnixCoordinatesFromGeoCoordinates(request).varnixCoords;
    expect(Point3d.fromJSON(p).distance({ x: 1000, y: 0, z: 20 })).toBeLessThan(0.001);
    const [back] = db.getGeoCoordinatesFromVarnixCoordinates({ target: "WGS84", varnixCoords: [p] }).geoCoords;
    expect(Point3d.fromJSON(back.p).distance({ x: 11.58, y: 48.14, z: 520 })).toBeLessThan(1e-6);
    close();
  });

  test("has heights above the sea, unless it says otherwise", () => {
    const { db, close } = openModelFile();
    const heightOf = (verticalId: string) => {
      db.updateVarnixProps({
        geographicCoordinateSystem: { horizontalCRS: { epsg: 25832 }, verticalCRS: { id: verticalId } },
      });
      const request = { target: "WGS84", varnixCoords: [[691928, 5335080, 500]] };
      return Point3d.fromJSON(db.getGeoCoordinatesFromVarnixCoordinates(request).geoCoords[0].p).z;
    };
    // With this id heights are taken as they are, so the result is exact. Another id makes them
    // heights above the sea.
    expect(heightOf("ELLIPSOID")).toBe(500);
    // The geoid lies 46 m above the ellipsoid in Munich.
    expect(heightOf("GEOID")).toBeCloseTo(546, -1);
    close();
  });
});

test.each([
  ["GCS_CH1903", "CH1903"],
  ["GCS_CH1903+", "CH1903+"],
  ["GCS_Deutsches_Hauptdreiecksnetz", "DHDN"],
  ["RD/83", "RD/83"],
  ["GCS_Unknown", undefined],
])("%s is found by its name", (name, found) => {
  // A name without a code is looked up as code 0, which has no definition, hence `undefined`.
  expect(findSystemDefinition(name)?.name).toBe(found);
});

test.each([
  ["Alaska", -150, 64, "-5,135,172"],
  ["Texas", -98, 31, "-8,159,175"],
  ["Cuba", -78, 21.5, "2.478,149.752,197.726"],
])("the datum of 1927 has a shift of its own in %s", (_, x, y, shift) => {
  // The comma at the end makes sure that the third value is complete, as 175 would also match the
  // start of 175.5.
  expect(findSystemDefinition("GCS_North_American_1927", { x, y })?.proj4).toContain(`+towgs84=${shift},`);
});
