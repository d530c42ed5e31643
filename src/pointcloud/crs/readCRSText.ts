import { ASystem } from "#pointcloud/base/ASystem.ts";
import { CoordinateSystem } from "./CoordinateSystem.ts";
import { CRS } from "./CRS.ts";
import { parseCRSCode, Registry } from "./Registry.ts";
import { WellKnownText } from "./WellKnownText.ts";
import { WellKnownTextNode } from "./WellKnownTextNode.ts";

/**
 * Finds the coordinate system that a file names: by its code or name, which the registry has to know, or as well-known
 * text, which may also join a system of places with one of heights. Throws if it can't be had.
 */
export function readCRSText(text: string): CRS {
  if (!isWellKnownText(text)) return Registry.getCRS2(text);
  const node = parseText(text);
  const crs = isCompound(node)
    ? readCompound(node)
    : (findRegistered(node) ?? WellKnownText.parseSpatialReferenceSystem(1, text));
  ASystem.assert0(crs !== undefined, `${node.getName()} is no known kind of coordinate system`);
  return crs;
}

/**
 * Returns the code of the system in the registry that a text needs; `undefined` if it needs none. Most texts don't say how
 * their datum lies relative to WGS 84, which makes hundreds of metres: the registry knows. Projected systems without a code
 * need the geographic one below them, which may have nothing but a name.
 */
export function findNeededSystem(text: string): number | string | undefined {
  if (!isWellKnownText(text)) return parseCRSCode(text);
  const node = parseText(text);
  const places = isCompound(node) ? node.getArgument(1) : node;
  const base = places.getArgumentByName("GEOGCS") ?? places;
  const datum = base.getArgumentByName("DATUM");
  if (datum?.getArgumentByName("TOWGS84")) return undefined;
  // `readCompound` reads these from the text.
  const isInRegistry = !isCompound(node) || isInMetres(places, node.getArgument(2));
  return (
    (isInRegistry ? getCode(places) : undefined) ??
    getCode(base) ??
    (datum && WellKnownText.unquote(base.getArgument(0).getName()))
  );
}

const isWellKnownText = (text: string) => /[[(]/.test(text);
/** ESRI writes the system of heights behind the other one, without joining them. */
const parseText = (text: string) =>
  WellKnownTextNode.parse(/\]\s*,\s*VERTCS\s*\[/i.test(text) ? `COMPD_CS["",${text}]` : text);
const isCompound = (node: WellKnownTextNode) => /^COMP(D_CS|OUNDCRS)$/i.test(node.getName());

/** Text of version 2 has another keyword. */
const getCode = (node: WellKnownTextNode) =>
  WellKnownText.getEPSGCode(node.getArgumentByName("AUTHORITY") ?? node.getArgumentByName("ID")) || undefined;

function findRegistered(node: WellKnownTextNode): CRS | undefined {
  const code = /^PROJ(CS|CRS)$/i.test(node.getName()) ? getCode(node) : undefined;
  const hasOwnShift = node.getArgumentByName("GEOGCS")?.getArgumentByName("DATUM")?.getArgumentByName("TOWGS84");
  return code !== undefined && !hasOwnShift && Registry.hasCRS(code) ? Registry.getCRS(code) : undefined;
}

function readCompound(node: WellKnownTextNode): CRS {
  const [places, heights] = [node.getArgument(1), node.getArgument(2)];
  const horizontal =
    (isInMetres(places, heights) ? findRegistered(places) : undefined) ??
    readHorizontal(places, places.getArgumentByName("UNIT"), findHeightUnit(heights));
  if (!isVertical(heights) || isAboveEllipsoid(heights)) return horizontal;
  const name = WellKnownText.unquote(node.getArgument(0).getName());
  return CRS.createCompound(2, name, 0, horizontal, WellKnownText.parseVertical(3, heights, "OGC"));
}

const isVertical = (heights: WellKnownTextNode) => /^VERT/i.test(heights.getName());
const findHeightUnit = (heights: WellKnownTextNode) =>
  isVertical(heights) ? heights.getArgumentByName("UNIT") : undefined;

/** Whether both places and heights are in metres. */
function isInMetres(places: WellKnownTextNode, heights: WellKnownTextNode): boolean {
  const units = [places.getArgumentByName("UNIT"), findHeightUnit(heights)];
  return units.every((unit) => !unit || Number(unit.getArgument(1).getName()) === 1);
}

/** Others are above the sea. */
function isAboveEllipsoid(heights: WellKnownTextNode): boolean {
  const type = heights.getArgumentByName("VERT_DATUM")?.getOptionalArgument(1)?.getName();
  return heights.getArgumentByName("DATUM") !== undefined || type === "2002";
}

function readHorizontal(
  places: WellKnownTextNode,
  unit: WellKnownTextNode | undefined,
  heightUnit: WellKnownTextNode | undefined,
): CRS {
  const isProjected = places.getName().toUpperCase() === "PROJCS";
  const crs = isProjected
    ? WellKnownText.parseProjection(1, places, "OGC")
    : WellKnownText.parseGeographic(1, places, "OGC");
  if (unit && heightUnit) {
    const own = isProjected ? WellKnownText.parseLinearUnit(unit, "OGC") : WellKnownText.parseAngularUnit(unit, "OGC");
    crs.coordinateSystem = CoordinateSystem.createWithUnits(own, WellKnownText.parseLinearUnit(heightUnit, "OGC"));
  }
  return crs;
}
