import { ASystem } from "#pointcloud/base/ASystem.ts";
import { CoordinateSystem } from "./CoordinateSystem.ts";
import { CRS } from "./CRS.ts";
import { Registry } from "./Registry.ts";
import { WellKnownText } from "./WellKnownText.ts";
import { WellKnownTextNode } from "./WellKnownTextNode.ts";

/**
 * Finds the coordinate system that a file names: by its code or name, which the registry has to know, or as well-known
 * text, which may also join a system of places with one of heights. Throws if it can't be had.
 */
export function readCRSText(text: string): CRS {
  if (!/[[(]/.test(text)) return Registry.getCRS2(text);
  const node = WellKnownTextNode.parse(text);
  const crs =
    node.getName().toUpperCase() === "COMPD_CS"
      ? readCompound(node)
      : WellKnownText.parseSpatialReferenceSystem(1, text);
  ASystem.assert0(crs !== undefined, `${node.getName()} is no known kind of coordinate system`);
  return crs;
}

function readCompound(node: WellKnownTextNode): CRS {
  const [places, heights] = [node.getArgument(1), node.getArgument(2)];
  const isProjected = places.getName().toUpperCase() === "PROJCS";
  const horizontal = isProjected
    ? WellKnownText.parseProjection(1, places, "OGC")
    : WellKnownText.parseGeographic(1, places, "OGC");
  const [unit, heightUnit] = [places.getArgumentByName("UNIT"), heights.getArgumentByName("UNIT")];
  if (unit && heightUnit) {
    const own = isProjected ? WellKnownText.parseLinearUnit(unit, "OGC") : WellKnownText.parseAngularUnit(unit, "OGC");
    const { parseLinearUnit } = WellKnownText;
    horizontal.coordinateSystem = CoordinateSystem.createWithUnits(own, parseLinearUnit(heightUnit, "OGC"));
  }
  const name = WellKnownText.unquote(node.getArgument(0).getName());
  return CRS.createCompound(2, name, 0, horizontal, WellKnownText.parseVertical(3, heights, "OGC"));
}
