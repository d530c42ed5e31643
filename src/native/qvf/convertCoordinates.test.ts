import { expect, test } from "vitest";
import { Cartographic } from "#common/geo/Cartographic.ts";
import { EcefLocation } from "#common/geo/EcefLocation.ts";
import { GeoCoordStatus } from "#common/geo/GeoCoordStatus.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { openModelFile } from "#native/entosql/testing/tinyModel.ts";

test("points go to the earth and back once the model has a place there", () => {
  const { db, close } = openModelFile();
  const points = [
    [0, 0, 0],
    [1200, -300, 25],
  ];
  const toEarth = (target = "WGS84") =>
    db.getGeoCoordinatesFromVarnixCoordinates({ target, varnixCoords: points }).geoCoords;
  expect(toEarth()).toEqual(points.map((p) => ({ p, s: GeoCoordStatus.NoGCSDefined })));

  const place = Cartographic.fromDegrees({ longitude: 11.5, latitude: 48.1, height: 520 });
  db.updateVarnixProps({ ecefLocation: EcefLocation.createFromCartographicOrigin(place).toJSON() });
  const places = toEarth().map(({ p }) => p);
  expect(Point3d.fromJSON(places[0]).isAlmostEqual({ x: 11.5, y: 48.1, z: 520 })).toBe(true);
  const back = db.getVarnixCoordinatesFromGeoCoordinates({ source: "WGS84", geoCoords: places }).varnixCoords;
  for (const [i, { p, s }] of back.entries()) {
    expect(s).toBe(GeoCoordStatus.Success);
    expect(Point3d.fromJSON(p).distance(Point3d.fromJSON(points[i]))).toBeLessThan(1e-6);
  }
  expect(toEarth("NAD27")[0].s).toBe(GeoCoordStatus.NoDatumConverter);
  close();
});
