/*
 * Turns the node tree of a well-known text into a coordinate system with its datum, units and
 * operations. The keyword of the outermost node selects the parser; geocentric and geographic
 * systems share one routine, and a projected system first reads the geographic one inside it as
 * its base. Codes come from an EPSG authority in the text, otherwise from the caller or from a
 * counter that all calls share. Systems and operations refer to each other, so an operation is
 * created first, by codes, and gets the system objects afterwards.
 */
import { AList } from "#pointcloud/base/AList.ts";
import { ASystem } from "#pointcloud/base/ASystem.ts";
import { CoordinateSystem } from "./CoordinateSystem.ts";
import { CRS } from "./CRS.ts";
import { createProjectionMethod } from "./createProjectionMethod.ts";
import { Datum, PrimeMeridian } from "./Datum.ts";
import { Operation } from "./Operation.ts";
import type { OperationMethod } from "./OperationMethod.ts";
import { PositionVector } from "./PositionVector.ts";
import { Registry } from "./Registry.ts";
import { TarsiEllipsoid } from "./TarsiEllipsoid.ts";
import { TarsiUnit } from "./TarsiUnit.ts";
import { WellKnownTextNode } from "./WellKnownTextNode.ts";

const radiansPerArcSecond = Math.PI / 180 / 3600;

/** Whose spelling a text follows. All are read alike. */
export type WellKnownTextDialect = "OGC" | "ESRI";

/** The code of the next thing that has none in the registry: far above all that have. */
let nextCode = 1_000_000_000;

/**
 * Reads coordinate systems from well-known text of version 1. They aren't in the registry: their operations hold the
 * systems that they lead between.
 */
export const WellKnownText = {
  /** `undefined` for another kind of system. `crsCode` is for a system whose text has no code. */
  parseSpatialReferenceSystem(crsCode: number, text: string, dialect: WellKnownTextDialect = "OGC"): CRS | undefined {
    const node = WellKnownTextNode.parse(text);
    // Only the outermost keyword counts here, in upper or lower case.
    switch (node.getName().toUpperCase()) {
      case "GEOCCS":
        return WellKnownText.parseGeocentric(crsCode, node, dialect);
      case "GEOGCS":
        return WellKnownText.parseGeographic(crsCode, node, dialect);
      case "PROJCS":
        return WellKnownText.parseProjection(crsCode, node, dialect);
      case "VERTCS":
        return WellKnownText.parseVertical(crsCode, node, dialect);
      default:
        return undefined;
    }
  },

  parseGeocentric(crsCode: number, node: WellKnownTextNode, dialect: WellKnownTextDialect): CRS {
    const crs = parseGeodetic(crsCode, node, dialect, CRS.GEOCENTRIC);
    const unit = WellKnownText.parseLinearUnit(getNode(node, "UNIT"), dialect);
    // Geocentric coordinates are in metres by default, so only another unit needs a coordinate
    // system.
    if (!isStandard(unit)) crs.coordinateSystem = CoordinateSystem.createWithUnits(unit, unit);
    return crs;
  },

  parseGeographic(crsCode: number, node: WellKnownTextNode, dialect: WellKnownTextDialect): CRS {
    const crs = parseGeodetic(crsCode, node, dialect, CRS.GEOGRAPHIC_2D);
    const unit = WellKnownText.parseAngularUnit(getNode(node, "UNIT"), dialect);
    // Without a system of their own, geographic coordinates are in degrees.
    if (!isDegree(unit)) crs.coordinateSystem = CoordinateSystem.createWithUnits(unit, undefined);
    return crs;
  },

  parseProjection(crsCode: number, node: WellKnownTextNode, dialect: WellKnownTextDialect): CRS {
    const name = getText(node);
    const geographicNode = getNode(node, "GEOGCS");
    // A base without a code of its own gets the negative of the caller's, which keeps the two
    // apart: 5 for the projection, -5 for its base.
    const base = WellKnownText.parseGeographic(-crsCode, geographicNode, dialect);
    const unit = WellKnownText.parseLinearUnit(getNode(node, "UNIT"), dialect);
    // Angles among the projection's parameters are in the unit of the geographic system, whereas
    // lengths are in that of the projection itself.
    const angle = WellKnownText.parseAngularUnit(getNode(geographicNode, "UNIT"), dialect);
    const method = parseProjectionMethod(node, angle, unit);
    const code = getCode(node, crsCode, dialect);
    // The projected system is named as the source and its base as the target. The method's forward
    // still leads from longitude and latitude to metres.
    const projection = new Operation(0, "", Operation.CONVERSION, code, base.getCode(), 0, method);
    const crs = new CRS(code, name, 0, CRS.PROJECTED, 0, undefined, base, projection);
    // Possible only now that the system exists. Without it, the operation would look up both codes
    // in the registry, which throws for systems that were only read from text.
    projection.setCRSs(crs, base);
    // If positions are in feet, heights are in feet, too.
    if (!isStandard(unit)) crs.coordinateSystem = CoordinateSystem.createWithUnits(unit, unit);
    return crs;
  },

  parseVertical(crsCode: number, node: WellKnownTextNode, dialect: WellKnownTextDialect): CRS {
    const name = getText(node);
    const code = getCode(node, crsCode, dialect);
    // The datum borrows the code and name of the system. It has no ellipsoid, so it can't serve to
    // compute a place on the earth.
    return new CRS(code, name, 0, CRS.VERTICAL, 6499, new Datum(code, name));
  },

  /** `crs` is the code of the geographic system or, without one, its name. */
  parseDatum(
    crs: number | string,
    node: WellKnownTextNode,
    primeMeridian: PrimeMeridian,
    dialect: WellKnownTextDialect,
  ): Datum {
    const spheroid = WellKnownText.parseSpheroid(getNode(node, "SPHEROID"), dialect);
    // A shift in the text takes precedence over the registry's. If neither has one, the empty list
    // becomes a shift of zeros, which leaves coordinates unchanged, so the datum has a method in
    // any case.
    const toWGS84 =
      WellKnownText.parseToWGS84(node.getArgumentByName("TOWGS84")) ?? createShift(Registry.getDatumShift(crs));
    return new Datum(getOrTakeCode(node, dialect), getText(node), spheroid, primeMeridian, toWGS84);
  },

  parseSpheroid(node: WellKnownTextNode, dialect: WellKnownTextDialect): TarsiEllipsoid {
    // The smaller half-axis is passed as 0 below and so follows from the inverse flattening. If
    // that is 0 as well, the ellipsoid becomes a sphere.
    const [a, invF] = [getNumber(node, 1), getNumber(node, 2)];
    return new TarsiEllipsoid(getOrTakeCode(node, dialect), getText(node), TarsiUnit.METER, a, invF, 0);
  },

  parsePrimeMeridian(node: WellKnownTextNode, dialect: WellKnownTextDialect): PrimeMeridian {
    return new PrimeMeridian(getOrTakeCode(node, dialect), getText(node), getNumber(node, 1));
  },

  parseToWGS84(node: WellKnownTextNode | undefined): PositionVector | undefined {
    if (!node) return undefined;
    // The three translations are required, while the other four values count as 0 if absent: 1, 2,
    // 3 is read as 1, 2, 3, 0, 0, 0, 0.
    const values = [0, 1, 2, 3, 4, 5, 6].map((index) =>
      index < 3 || node.getOptionalArgument(index) ? getNumber(node, index) : 0,
    );
    return createShift(values);
  },

  parseLinearUnit(node: WellKnownTextNode, dialect: WellKnownTextDialect): TarsiUnit {
    const name = getText(node);
    // The number is how many metres one unit has: with 0.3048, a length of 1000 converts to 304.8.
    // If the text gives the code of the metre, TarsiUnit returns values unchanged and ignores the
    // number.
    return new TarsiUnit(getOrTakeCode(node, dialect), name, name, "length", TarsiUnit.METER, getNumber(node, 1), 1);
  },

  parseAngularUnit(node: WellKnownTextNode, dialect: WellKnownTextDialect): TarsiUnit {
    const name = getText(node);
    // Here the number is the size of one unit in radians; the code of the radian makes TarsiUnit
    // ignore it in the same way.
    return new TarsiUnit(getOrTakeCode(node, dialect), name, name, "angle", TarsiUnit.RADIAN, getNumber(node, 1), 1);
  },

  /** Returns the code in the EPSG registry; 0 without one. */
  getEPSGCode(authority: WellKnownTextNode | undefined, _dialect?: WellKnownTextDialect): number {
    // A code of another authority is treated like none, so that callers fall back to a code of
    // their own.
    if (!authority || getText(authority).toUpperCase() !== "EPSG") return 0;
    // Some programs write the code without quotes.
    const text = authority.getArgument(1).getName().replaceAll('"', "").trim();
    // Anything but digits gives 0 as well, rather than NaN.
    return /^\d+$/.test(text) ? Number(text) : 0;
  },

  unquote(text: string): string {
    const trimmed = text.trim();
    ASystem.assert0(trimmed.startsWith('"'), `Name '${text}' does not start with a quote`);
    // The length is checked because a single quote mark both starts and ends with one.
    ASystem.assert0(trimmed.length > 1 && trimmed.endsWith('"'), `Name '${text}' does not end with a quote`);
    // Blanks outside the quotes are gone by now; those inside them are kept.
    return trimmed.slice(1, -1);
  },
};

function parseGeodetic(crsCode: number, node: WellKnownTextNode, dialect: WellKnownTextDialect, type: CRS["type"]) {
  const name = getText(node);
  const primeMeridian = WellKnownText.parsePrimeMeridian(getNode(node, "PRIMEM"), dialect);
  const code = getCode(node, crsCode, dialect);
  // Datum shifts are listed by registry code or by name. The caller's number is neither, so it is
  // left out here, and a text without a code is looked up by its name.
  const known = getCode(node, 0, dialect) || name;
  const datum = WellKnownText.parseDatum(known, getNode(node, "DATUM"), primeMeridian, dialect);
  // Leads from this system to WGS 84, with the datum's shift as its method; the shift applies to
  // geocentric coordinates.
  const toWGS = new Operation(0, "", Operation.TRANSFORMATION, code, CRS.WGS84_2D_CRS_CODE, 0, datum.toWGS84);
  const transformations = new AList<Operation>();
  transformations.add(toWGS);
  const crs = new CRS(code, name, 0, type, 0, datum, undefined, undefined, transformations);
  // The new system isn't in the registry and must be handed over. WGS 84 is left undefined and is
  // fetched by its code when it is first needed.
  toWGS.setCRSs(crs, undefined);
  return crs;
}

function parseProjectionMethod(node: WellKnownTextNode, angle: TarsiUnit, length: TarsiUnit): OperationMethod {
  // Some programs have no better name for the projection of maps in the web than that of another one.
  if (node.getArgumentByName("EXTENSION")?.getArgument(1).getName().includes("+nadgrids=@null"))
    return createProjectionMethod("Mercator_Auxiliary_Sphere", [], Number, Number);
  // Values stay as written in the text. The two functions passed on below convert them, since only
  // the kind of a parameter tells whether it is an angle or a length.
  const given = node
    .getArgumentsByName("PARAMETER")
    .map((parameter) => ({ name: getText(parameter), value: getNumber(parameter, 1) }));
  // The second argument of an axis is its direction; the first one, its name, plays no part.
  const axes = node.getArgumentsByName("AXIS").map((axis) => axis.getArgument(1).getName().toUpperCase());
  // The last argument is true only for exactly two axes, south and then west. Any other order, or
  // no axes, gives undefined and never false.
  return createProjectionMethod(
    getText(getNode(node, "PROJECTION")),
    given,
    (value) => angle.toStandard(value),
    (value) => length.toStandard(value),
    axes.join() === "SOUTH,WEST" || undefined,
  );
}

/** @param values are metres, seconds of arc and parts per million; missing ones are 0 */
function createShift([dx = 0, dy = 0, dz = 0, rx = 0, ry = 0, rz = 0, scale = 0]: readonly number[]): PositionVector {
  // 3600 seconds of arc make one degree, about 0.01745 radians. A scale of 2 parts per million
  // becomes 0.000002, so lengths are multiplied by 1.000002.
  const [x, y, z] = [rx, ry, rz].map((seconds) => seconds * radiansPerArcSecond);
  return new PositionVector(dx, dy, dz, x, y, z, scale / 1_000_000);
}

function getNode(node: WellKnownTextNode, keyword: string): WellKnownTextNode {
  const found = node.getArgumentByName(keyword);
  // Names the node and the keyword, so that a message tells which part of a nested text is
  // incomplete.
  ASystem.assert0(found !== undefined, `${node.getName()} has no ${keyword}`);
  return found;
}

function getText(node: WellKnownTextNode): string {
  return WellKnownText.unquote(node.getArgument(0).getName());
}

function getNumber(node: WellKnownTextNode, index: number): number {
  const text = node.getArgument(index).getName();
  const value = Number(text);
  // Refuses infinite values as well as NaN, which would otherwise spread through the computed
  // coordinates.
  ASystem.assert0(Number.isFinite(value), `"${text}" in ${node.getName()} is not a number`);
  return value;
}

function getCode(node: WellKnownTextNode, crsCode: number, dialect: WellKnownTextDialect): number {
  // 0 stands for no code, which is why the caller's number replaces it. Given 0 itself, this
  // returns 0, as parseGeodetic uses to tell whether the text has a code.
  return WellKnownText.getEPSGCode(node.getArgumentByName("AUTHORITY"), dialect) || crsCode;
}

function getOrTakeCode(node: WellKnownTextNode, dialect: WellKnownTextDialect): number {
  // The counter moves on only if the text has no EPSG code. Reading such a text twice therefore
  // gives its datum, ellipsoid and units different codes each time.
  return WellKnownText.getEPSGCode(node.getArgumentByName("AUTHORITY"), dialect) || nextCode++;
}

/**
 * An exact comparison: a unit that is even slightly off a metre gets a coordinate system of its
 * own.
 */
const isStandard = (unit: TarsiUnit) => unit.toStandard(1) === 1;
/**
 * Texts write the size of a degree rounded, so a small difference is allowed over 180 units.
 * 0.01745329252 is off by about 1e-11 and passes; 0.0174532925 is off by about 3.6e-9 and is
 * treated as a unit of its own.
 */
const isDegree = (unit: TarsiUnit) => Math.abs(unit.toStandard(180) - Math.PI) < 1e-9;
