import type { CoordinateReferenceSystem } from "#common/geo/CoordinateReferenceSystem.ts";
import { meetsOnEarth } from "#common/geo/meetsOnEarth.ts";
import type { LowAndHighXY } from "#geometry/foundation/XYZProps.ts";

export interface CoordinateSystemFilters {
  /** Each of its words has to stand in the name, the description or the unit. */
  readonly text?: string;
  readonly excludeDeprecated?: boolean;
  /** Longitudes and latitudes in degrees, of which the system covers some. */
  readonly range?: LowAndHighXY;
  readonly limit?: number;
}

/** Finds coordinate systems; those that come first in the list stay first. */
export function filterCoordinateSystems(
  systems: readonly CoordinateReferenceSystem[],
  { text = "", excludeDeprecated = false, range, limit = Number.POSITIVE_INFINITY }: CoordinateSystemFilters,
): readonly CoordinateReferenceSystem[] {
  const words = text.toLowerCase().split(/\s+/).filter(Boolean);
  const found: CoordinateReferenceSystem[] = [];
  for (const system of systems) {
    if (found.length >= limit) break;
    if (excludeDeprecated && system.deprecated) continue;
    if (range && !meetsOnEarth(system.crsExtent, range, 360)) continue;
    const searched = `${system.name} ${system.description ?? ""} ${system.unit ?? ""}`.toLowerCase();
    if (words.every((word) => searched.includes(word))) found.push(system);
  }
  return found;
}
