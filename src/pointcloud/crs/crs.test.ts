/*
 * Reads coordinate systems from well-known text, converts points with them and compares the
 * results with known coordinates or with what `proj4` computes for an equal definition. A text
 * becomes a `CRS` through `WellKnownText` or `readCRSText`, and `TarsiCrsTransform` then carries a
 * point between two such systems. The registry is shared by the tests and keeps what they add, so
 * systems added here need codes of their own, from 990001 up. Where a text lacks its datum shift,
 * the registry has to get it before the text is read.
 */
import proj4 from "proj4";
import { describe, expect, test } from "vitest";
import { AList } from "#pointcloud/base/AList.ts";
import { Coordinate } from "#pointcloud/space/Coordinate.ts";
import type { CRS } from "./CRS.ts";
import { createKnownCRS } from "./createKnownCRS.ts";
import { Operation } from "./Operation.ts";
import { Registry } from "./Registry.ts";
import { findNeededSystem, readCRSText } from "./readCRSText.ts";
import { TarsiCrsTransform } from "./TarsiCrsTransform.ts";
import { TarsiUnit } from "./TarsiUnit.ts";
import { WellKnownText } from "./WellKnownText.ts";

/**
 * The bracket that closes DATUM is left to the users of this piece, so that they can put TOWGS84
 * behind the spheroid.
 */
const bessel = 'SPHEROID["Bessel 1841",6377397.155,299.1528128]';
/**
 * Some tests search for exactly this piece and append an AUTHORITY to it, which then belongs to
 * the GEOGCS and not to the projected system around it.
 */
const greenwich = 'PRIMEM["Greenwich",0],UNIT["degree",0.0174532925199433]';
/**
 * The same seven numbers go into TOWGS84 of the text and into `+towgs84` for `proj4`, so a
 * difference in the results can't come from the shift.
 */
const shift = "565.417,50.3319,465.552,-0.398957,0.343988,-1.8774,4.0725";
const dutch = `PROJCS["RD New",GEOGCS["Amersfoort",DATUM["Amersfoort",${bessel},TOWGS84[${shift}]],${greenwich}],
  PROJECTION["Oblique_Stereographic"],PARAMETER["latitude_of_origin",52.15616055555555],
  PARAMETER["central_meridian",5.38763888888889],PARAMETER["scale_factor",0.9999079],
  PARAMETER["false_easting",155000],PARAMETER["false_northing",463000],UNIT["metre",1]]`;
const borneo = `PROJCS["Timbalai / RSO Borneo",GEOGCS["Timbalai",DATUM["Timbalai 1948",
  SPHEROID["Everest",6377298.556,300.8017]],${greenwich}],PROJECTION["Hotine_Oblique_Mercator_Azimuth_Center"],
  PARAMETER["latitude_of_center",4],PARAMETER["longitude_of_center",115],PARAMETER["azimuth",53.31582047222222],
  PARAMETER["rectified_grid_angle",53.13010236111111],PARAMETER["scale_factor",0.99984],
  PARAMETER["false_easting",590476.87],PARAMETER["false_northing",442857.65],UNIT["metre",1]]`;
/**
 * The false easting counts in the unit of the text: 1000 US survey feet are 304.8006096012192 m,
 * which is the `+x_0` of the matching `proj4` definition further down.
 */
const feet = `PROJCS["Somewhere in feet",GEOGCS["GCS",DATUM["D",SPHEROID["GRS 1980",6378137,298.257222101]],${greenwich}],
  PROJECTION["Transverse_Mercator"],PARAMETER["central_meridian",11],PARAMETER["latitude_of_origin",48],
  PARAMETER["scale_factor",0.9999],PARAMETER["false_easting",1000],UNIT["US survey foot",0.3048006096012192]]`;

const wgs = 'SPHEROID["WGS 84",6378137,298.257223563]';
/** As GDAL writes a projected system. */
const write = (spheroid: string, projection: string, values: Readonly<Record<string, number>>, end = "") =>
  `PROJCS["p",GEOGCS["g",DATUM["d",${spheroid}],${greenwich}],PROJECTION["${projection}"],${Object.entries(values)
    .map(([name, value]) => `PARAMETER["${name}",${value}],`)
    .join("")}UNIT["metre",1]${end}]`;
const swiss = write(bessel, "Hotine_Oblique_Mercator_Azimuth_Center", {
  ...{ latitude_of_center: 46.9524055555556, longitude_of_center: 7.43958333333333, azimuth: 90 },
  ...{ rectified_grid_angle: 90, scale_factor: 1, false_easting: 2600000, false_northing: 1200000 },
});
/**
 * The pseudo standard parallel has no counterpart among the parameters for `proj4`. It has to be
 * skipped, since an unknown parameter makes `createProjectionMethod` throw.
 */
const czech = {
  ...{ latitude_of_center: 49.5, longitude_of_center: 24.8333333333333, azimuth: 30.2881397527778 },
  ...{ pseudo_standard_parallel_1: 78.5, scale_factor: 0.9999, false_easting: 0, false_northing: 0 },
};
const south = { latitude_of_origin: 0, central_meridian: 15, scale_factor: 1, false_easting: 0, false_northing: 0 };

/**
 * The system gets code 77 unless its text has an EPSG code. An unknown kind of system gives
 * `undefined`, which becomes an error here, so that callers needn't check.
 */
function parse(text: string): CRS {
  const crs = WellKnownText.parseSpatialReferenceSystem(77, text);
  if (!crs) throw new Error("Not a known kind of system");
  return crs;
}

/**
 * One point is both input and output, so the transformation has to cope with overwriting its own
 * source.
 */
function convert(source: CRS, target: CRS, ...[x, y, z]: [number, number, number]): [number, number, number] {
  const point = new Coordinate(x, y, z);
  TarsiCrsTransform.transformCRS(source, point, target, point);
  return [point.x, point.y, point.z];
}

// The two Czech cases differ in their axes only: south and west as directions turn (-544115.474,
// -1144058.331) into (1144058.331, 544115.474), swapped and with the signs changed.
describe("projections", () => {
  // The examples of EPSG Guidance Note 7-2.
  test.each([
    ["oblique stereographic", dutch, [6, 53], [196105.283, 557057.739]],
    ["oblique Mercator", borneo, [115.80550544, 5.38725359], [679245.73, 596562.78]],
    // What PROJ computes for texts of GDAL.
    ["Switzerland", swiss, [8.225, 46.815], [2659933.419, 1185026.714]],
    ["Czechia", write(bessel, "Krovak", czech), [17.325, 49.395], [-544115.474, -1144058.331]],
    [
      "Czechia, counted from the north",
      write(bessel, "Krovak", czech, ',AXIS["X",SOUTH],AXIS["Y",WEST]'),
      [17.325, 49.395],
      [1144058.331, 544115.474],
    ],
    [
      "South Africa",
      write(wgs, "Transverse_Mercator_South_Orientated", south),
      [14.475, -22.915],
      [53858.503, 2535220.467],
    ],
    [
      "the Antarctic",
      write(wgs, "Polar_Stereographic", { latitude_of_origin: -71, central_meridian: 0 }),
      [0, -75],
      [0, 1638783.238],
    ],
    [
      "maps in the web",
      write(wgs, "Mercator_1SP", { central_meridian: 0 }, ',EXTENSION["PROJ4","+proj=merc +nadgrids=@null"]'),
      [10, 50],
      [1113194.908, 6446275.841],
    ],
  ])("%s", (_, text, [longitude, latitude], [x, y]) => {
    const crs = parse(text);
    const projected = crs.toProjected(new Coordinate(longitude, latitude, 7));
    // Two digits allow a difference of less than 0.005, half a centimetre in these systems.
    expect(projected.x).toBeCloseTo(x, 2);
    expect(projected.y).toBeCloseTo(y, 2);
    const back = crs.fromProjected(projected);
    // The height takes no part in the projection and has to come back as exactly 7, while the
    // angles may differ by rounding.
    expect([back.x, back.y, back.z]).toEqual([expect.closeTo(longitude, 9), expect.closeTo(latitude, 9), 7]);
  });
});

describe("from one system to another", () => {
  const wgs84 = Registry.getCRS(4326);
  const places: [number, number, number][] = [
    [5.4, 52.2, 10],
    [6.5, 51.7, -3],
    [4.1, 53, 30],
  ];

  test.each([
    [
      "with another datum",
      dutch,
      `+proj=sterea +lat_0=52.15616055555555 +lon_0=5.38763888888889 +k=0.9999079
      +x_0=155000 +y_0=463000 +a=6377397.155 +rf=299.1528128 +towgs84=${shift} +units=m`,
      1,
    ],
    [
      "in feet",
      feet,
      `+proj=tmerc +lat_0=48 +lon_0=11 +k=0.9999 +x_0=304.8006096012192 +ellps=GRS80 +units=us-ft`,
      0.3048006096012192,
    ],
  ])("%s, as proj4 does", (_, text, definition, metres) => {
    const crs = parse(text);
    // The length of the text, some hundreds, gives the two systems different codes and keeps them
    // clear of 990001 to 990004 in the tests below.
    const known = createKnownCRS(990_000 + text.length, {
      name: `known ${text.length}`,
      proj4: definition.replace(/\s+/g, " "),
    });
    const peer = proj4("+proj=longlat +datum=WGS84", definition.replace(/\s+/g, " "));
    for (const place of places) {
      // `proj4` gets a copy, so the places stay intact for the conversions after it, whatever it
      // does with its argument.
      const [x, y] = peer.forward([...place]);
      const projected = convert(wgs84, crs, ...place);
      expect(projected[0]).toBeCloseTo(x, 2);
      expect(projected[1]).toBeCloseTo(y, 2);
      const back = convert(crs, wgs84, ...projected);
      for (const [index, value] of back.entries()) expect(value).toBeCloseTo(place[index], 6);
      const other = convert(wgs84, known, ...place);
      // Heights of a registered system are in the unit of its map: 10 m become 10 / 0.3048006 =
      // 32.808 US survey feet, but stay 10 where the unit is the metre.
      expect(other).toEqual([expect.closeTo(x, 2), expect.closeTo(y, 2), expect.closeTo(place[2] / metres, 6)]);
    }
  });

  test("a system of its own datum needs no way through WGS 84", () => {
    const crs = parse(dutch);
    const base = crs.getBaseCRS();
    if (!base) throw new Error("No base");
    const { getTransformPath } = TarsiCrsTransform;
    expect(getTransformPath(crs, base)).toBe(TarsiCrsTransform._INVERSE_PROJECTION);
    expect(getTransformPath(base, crs)).toBe(TarsiCrsTransform._FORWARD_PROJECTION);
    expect(getTransformPath(crs, wgs84)).toBe(TarsiCrsTransform._TO_WGS);
    expect(getTransformPath(crs, parse(dutch))).toBe(TarsiCrsTransform._SAME_CRS);
  });

  test("grads from Paris", () => {
    const paris = parse(`GEOGCS["NTF (Paris)",DATUM["NTF",SPHEROID["Clarke 1880 (IGN)",6378249.2,293.4660212936269],
      TOWGS84[-168,-60,320]],PRIMEM["Paris",2.33722917],UNIT["grad",0.01570796326794897]]`);
    const peer = proj4(
      "+proj=longlat +a=6378249.2 +rf=293.4660212936269 +towgs84=-168,-60,320",
      "+proj=longlat +datum=WGS84",
    );
    // The longitude of Paris is in degrees even though the unit of the text is the grad. With 0.9
    // degrees to a grad, 3 grads east of Paris are 2.33722917 + 2.7 = 5.03722917 degrees from
    // Greenwich, and 50 grads north are 45 degrees.
    const [longitude, latitude] = peer.forward([2.33722917 + 0.9 * 3, 0.9 * 50]);
    const [x, y] = convert(paris, wgs84, 3, 50, 0);
    expect([x, y]).toEqual([expect.closeTo(longitude, 8), expect.closeTo(latitude, 8)]);
  });
});

test.each([
  ["version 1", (text: string) => text],
  ["version 2", () => 'PROJCRS["p",BASEGEOGCRS["g"],CONVERSION["c"],ID["EPSG",990001]]'],
  ["version 1 with heights", (text: string) => `COMPD_CS["c",${text},VERT_CS["v",UNIT["metre",1]]]`],
])("text of %s that doesn't say how its datum lies has its places from the registry", (_, change) => {
  const projection = "+proj=utm +zone=32 +ellps=bessel +towgs84=598.1,73.7,418.2,0.202,0.045,-2.455,6.7 +units=m";
  // The text of version 2 has neither parameters nor a spheroid, so its places can come from this
  // entry only.
  createKnownCRS(990_001, { name: "registered", proj4: projection });
  const values = { central_meridian: 9, scale_factor: 0.9996, false_easting: 500000 };
  const text = write(bessel, "Transverse_Mercator", values, ',AUTHORITY["EPSG","990001"]');
  expect(findNeededSystem(change(text))).toBe(990_001);
  // With a shift of its own in the datum, the same text needs nothing from the registry, in spite
  // of its code.
  expect(findNeededSystem(text.replace(`${bessel}]`, `${bessel},TOWGS84[1,2,3]]`))).toBeUndefined();
  const [x, y] = proj4(projection).forward([10, 50]);
  const [longitude, latitude] = convert(readCRSText(change(text)), Registry.getCRS(4326), x, y, 0);
  expect([longitude, latitude]).toEqual([expect.closeTo(10, 7), expect.closeTo(50, 7)]);
});

test.each([
  ["code", ',AUTHORITY["EPSG","990002"]', 990_002],
  ["name", "", "g"],
])("a projection of one's own has its datum from the registry, by %s", (_, code, system) => {
  const shift = "+towgs84=598.1,73.7,418.2,0.202,0.045,-2.455,6.7";
  const values = { central_meridian: 9.7, scale_factor: 1, false_easting: 5000 };
  // The code lands inside the GEOGCS. Without one, `findNeededSystem` falls back to the name of
  // that system, "g", without its quotes.
  const text = write(bessel, "Transverse_Mercator", values).replace(greenwich, greenwich + code);
  expect(findNeededSystem(text)).toBe(system);
  // The text names a datum but no shift, so this has to be known before the text is read and
  // converted.
  Registry.addDatumShift(system, `+proj=longlat +ellps=bessel ${shift}`);
  const [x, y] = proj4(`+proj=tmerc +lon_0=9.7 +x_0=5000 +ellps=bessel ${shift}`).forward([10, 50]);
  const [longitude, latitude] = convert(readCRSText(text), Registry.getCRS(4326), x, y, 0);
  expect([longitude, latitude]).toEqual([expect.closeTo(10, 7), expect.closeTo(50, 7)]);
});

const foot = 'UNIT["foot",0.3048]';
test("a projected system with heights in feet is read from its text, and needs the system below it", () => {
  // The two codes sit at different levels: 990003 belongs to the projected system, 990004 to the
  // geographic one inside it.
  const places = write(bessel, "Transverse_Mercator", {}, ',AUTHORITY["EPSG","990003"]').replace(
    greenwich,
    `${greenwich},AUTHORITY["EPSG","990004"]`,
  );
  const withHeights = (unit: string) => `COMPD_CS["c",${places},VERT_CS["v",VERT_DATUM["d",2005],${unit}]]`;
  expect(findNeededSystem(withHeights('UNIT["metre",1]'))).toBe(990_003);
  // A height unit of 0.3048 isn't 1, so `isInMetres` fails and the code of the projected system is
  // passed over for that of its base.
  expect(findNeededSystem(withHeights(foot))).toBe(990_004);
});

test.each([
  ["above the sea", `COMPD_CS["c",${feet},VERT_CS["v",VERT_DATUM["d",2005],${foot}]]`, true, 30.48],
  ["above the sea, by ESRI", `${feet},VERTCS["v",VDATUM["d"],${foot}]`, true, 30.48],
  ["above the ellipsoid, by ESRI", `${feet},VERTCS["v",DATUM["d"],${foot}]`, false, 30.48],
  ["above the ellipsoid, by GDAL", `COMPD_CS["c",${feet},GEOGCS["g",UNIT["degree",0.0174]]]`, false, 30.48006],
])("heights %s", (_, text, isAboveSea, metres) => {
  const crs = readCRSText(text);
  expect(crs.hasVerticalComponent()).toBe(isAboveSea);
  // An easting of 1000 feet equals the false easting, so the point lies on the central meridian.
  // The last case has no vertical unit, and its heights keep the survey foot of the map: 100 of
  // them are 30.48006 m, not 30.48. Four digits are just enough to tell these apart.
  expect(convert(crs, Registry.getCRS(4326), 1000, 0, 100)[2]).toBeCloseTo(metres, 4);
});

test.each([
  ["seconds", "dmsToDeg", 10.3, 10.5],
  ["to the south", "dmsToDeg", -10.3, -10.5],
  ["minutes", "dmToDeg", 10.3, 10.5],
] as const)("packed degrees: %s", (_, method, packed, degrees) => {
  // The digits behind the point are minutes, then seconds: 10.3 means 10 degrees and 30 minutes,
  // which is 10.5. A minus sign applies to the minutes too, so -10.3 gives -10.5 and not -9.5.
  expect(TarsiUnit[method](packed)).toBeCloseTo(degrees, 9);
  const back = method === "dmsToDeg" ? TarsiUnit.degToDms : TarsiUnit.degToDm;
  expect(back(degrees)).toBeCloseTo(packed, 7);
});

test("packed degrees carry over what is just below a full minute, and refuse 60", () => {
  // Taken literally, this is 29 minutes and 59.99999 seconds, about 3e-9 degrees short of 10.5.
  // That is more than nine digits allow, so the test passes only if the seconds are rounded up to
  // the full minute.
  expect(TarsiUnit.dmsToDeg(10.295999999)).toBeCloseTo(10.5, 9);
  expect(() => TarsiUnit.dmsToDeg(10.6)).toThrow("Assert failed: Invalid min (60) in DMS 10.6");
});

test("the latest transformation is the first one of the greatest version", () => {
  const list = new AList<Operation>();
  for (const name of ["A (3)", "B (7)", "C (7)", "D (x)", "E"]) {
    list.add(new Operation(1, name, Operation.TRANSFORMATION, 1, 2, 0));
  }
  // B and C share the greatest number, and the earlier one in the list wins. Names without a
  // number in brackets, such as D and E, must not get in the way.
  expect(Operation.getLatestTransformation(list)?.getName()).toBe("B (7)");
});

test.each([
  ['COMPD_CS["both",1]', undefined],
  ['geogcs["a",DATUM["d",SPHEROID["s",1,2]],PRIMEM["p",0],UNIT["u",1],AUTHORITY["epsg",4326]]', 4326],
  ['GEOGCS["a",DATUM["d",SPHEROID["s",1,2]],PRIMEM["p",0],UNIT["u",1],AUTHORITY["ESRI","4326"]]', 77],
])("the code of %s", (text, code) => {
  // Keywords and the name of the authority may be in lower case, but a code of ESRI doesn't count
  // and leaves the given 77. Joined systems give `undefined` here, since `readCRSText` takes them
  // apart itself.
  expect(WellKnownText.parseSpatialReferenceSystem(77, text)?.getCode()).toBe(code);
});

test.each([
  ['GEOGCS["a"', "The brackets of GEOGCS are not closed"],
  ["GEOGCS[a]", "Name 'a' does not start with a quote"],
  ["[".repeat(1000), "Unexpected [ in the text"],
  [`${"A[".repeat(100_000)}`, "Unexpected A in the text"],
])("refuses the damaged text %.20s", (text, message) => {
  // The messages are compared as parts of the whole one. The last text would nest 100,000 calls
  // deep, but `maxDepth` ends it at the 51st keyword with a plain error instead of an overflowing
  // stack.
  expect(() => WellKnownText.parseSpatialReferenceSystem(77, text)).toThrow(message);
});
