import { ASystem } from "#pointcloud/base/ASystem.ts";
import { IntMap } from "#pointcloud/base/StringMap.ts";
import type { CRS } from "./CRS.ts";
import type { TarsiUnit } from "./TarsiUnit.ts";

const units = new IntMap<TarsiUnit>();
const systems = new IntMap<CRS>();
const systemsByName = new Map<string, CRS>();
const datumShifts = new Map<number | string, readonly number[]>();

/**
 * The units and coordinate systems that are known by their codes in the EPSG registry. `TarsiUnit.ts` and `CRS.ts` add the
 * common ones, `createKnownCRS` any other.
 */
export const Registry = {
  addUnit(unit: TarsiUnit): void {
    units.set(unit.code, unit);
  },

  /** Throws for an unknown code. */
  getUnit(code: number): TarsiUnit {
    const unit = units.get(code);
    if (!unit) throw new Error(`Unknown unit EPSG:${code}`);
    return unit;
  },

  addCRS(crs: CRS): void {
    systems.set(crs.getCode(), crs);
    systemsByName.set(crs.name.toLowerCase(), crs);
  },

  hasCRS(code: number): boolean {
    return systems.contains(code);
  },

  /** Throws for an unknown code. */
  getCRS(code: number): CRS {
    const crs = systems.get(code);
    if (!crs) throw new Error(`Unknown coordinate system EPSG:${code}`);
    crs.accessTime = ASystem.time();
    return crs;
  },

  /**
   * Adds how the datum of a geographic system lies, for texts that don't say it.
   * @param system its code, or its name in texts without one
   * @param definition in the notation of `proj4`
   */
  addDatumShift(system: number | string, definition: string): void {
    datumShifts.set(system, /\+towgs84=(\S+)/.exec(definition)?.[1].split(",").map(Number) ?? []);
  },

  /** Returns the values that well-known text has as TOWGS84; none for a datum that lies as WGS 84, or isn't known. */
  getDatumShift(system: number | string): readonly number[] {
    return datumShifts.get(system) ?? [];
  },

  /** Finds a system by its name or its code, as in "EPSG:25832" or "25832". Throws if it isn't known. */
  getCRS2(text: string): CRS {
    const named = systemsByName.get(text.trim().toLowerCase());
    if (named) return named;
    const code = parseCRSCode(text);
    if (code === undefined) throw new Error(`Unknown coordinate system "${text}"`);
    return Registry.getCRS(code);
  },
};

/** Returns the code in a text such as "EPSG:25832" or "25832"; `undefined` for other texts. */
export function parseCRSCode(text: string): number | undefined {
  const match = /^\s*(?:EPSG:)?(\d+)\s*$/i.exec(text);
  return match ? Number(match[1]) : undefined;
}
