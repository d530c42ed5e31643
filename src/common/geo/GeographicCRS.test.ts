/*
 * Checks that coordinate systems survive the way from record to object and back, that equality
 * notices changes in nested members but not tiny ones in a length, and that latitudes beyond the
 * poles are refused. One shared record serves the tests of whole systems; the comparisons change a
 * clone of it at one path.
 */
import { expect, test } from "vitest";
import { GeodeticDatum } from "./GeodeticDatum.ts";
import { Carto2DDegrees, GeographicCRS } from "./GeographicCRS.ts";

const datum = {
  id: "DHDN",
  deprecated: true,
  ellipsoid: { id: "BESSEL", equatorialRadius: 6377397.155, polarRadius: 6356078.963 },
  transforms: [
    { method: "Geocentric", geocentric: { delta: { x: 598.1, y: 73.7, z: 418.2 } } },
    {
      method: "PositionalVector",
      positionalVector: { delta: { x: 1, y: 2, z: 3 }, rotation: { x: 0.202, y: 0.045, z: -2.455 }, scalePPM: 6.7 },
    },
  ],
  additionalTransformPaths: [],
} as const;
/**
 * All five Helmert numbers are given because the class fills in missing ones, which would then
 * show up in the written record.
 */
const system = {
  horizontalCRS: {
    id: "GK4",
    epsg: 31468,
    datum,
    projection: { method: "TransverseMercator", centralMeridian: 12, affine: { a1: 1, a2: 0, translationX: 4 } },
  },
  verticalCRS: { id: "DHHN92" },
  additionalTransform: {
    helmert2DWithZOffset: { translationX: 5, translationY: 0, translationZ: 1, rotDeg: 3, scale: 1 },
  },
};

test("a system comes back from its record", () => {
  expect(GeodeticDatum.fromJSON(datum).toJSON()).toEqual(datum);
  // Going through JSON text drops undefined members and class types, which leaves plain data to
  // compare.
  expect(JSON.parse(JSON.stringify(new GeographicCRS(system)))).toEqual(system);
  expect(GeodeticDatum.fromJSON({ transforms: "none" as never, deprecated: false }).toJSON()).toEqual({});
});

/** The system with something else at a path. */
function withChange(path: string, value: unknown): typeof system {
  // A deep copy, since the change below would otherwise reach the shared record and the other
  // rows.
  const copy = structuredClone(system);
  const names = path.split(".");
  const last = names.pop() ?? "";
  // For a path of one name, such as "verticalCRS", no names are left to walk and the value is set
  // on the copy itself.
  Reflect.set(
    names.reduce<object>((record, name) => Reflect.get(record, name), copy),
    last,
    value,
  );
  return copy;
}

test.each([
  ["horizontalCRS.datum.transforms.0.geocentric.delta.x", 598.1 + 1e-9, true],
  ["horizontalCRS.datum.transforms.0.geocentric.delta.x", 598.2, false],
  ["horizontalCRS.datum.transforms.1.positionalVector.rotation.z", -2.4, false],
  ["horizontalCRS.datum.ellipsoid.polarRadius", 6356078, false],
  ["horizontalCRS.projection.centralMeridian", undefined, false],
  ["horizontalCRS.projection.affine.a2", 0.1, false],
  ["verticalCRS", undefined, false],
  ["additionalTransform", {}, false],
])("with %s %s it is the same: %s", (path, value, expected) => {
  const [one, other] = [new GeographicCRS(system), new GeographicCRS(withChange(path, value))];
  expect([one.equals(other), other.equals(one)]).toEqual([expected, expected]);
});

test("there is nothing beyond the poles", () => {
  const place = Carto2DDegrees.fromJSON({ latitude: 95, longitude: 10 });
  expect(place.toJSON()).toEqual({ latitude: 0, longitude: 10 });
  place.latitude = -90;
  // Refused, so the -90 set just before stays; the 95 above left the initial 0 in the same way.
  place.latitude = -90.5;
  expect(place.latitude).toBe(-90);
});
