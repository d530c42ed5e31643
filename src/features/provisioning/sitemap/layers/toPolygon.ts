import type { CoordinateDto } from "#clients/site/siteRecords.ts";
import { unwrapRing } from "#common/geo/worldOutlines.ts";
import { Coordinate } from "#features/provisioning/geo/Coordinate.ts";
import { emptyFeatures } from "#features/provisioning/sitemap/model/ExtendedMap.ts";

/** Returns the area inside a ring. What has fewer than three corners, or isn't closed, encloses none. */
export function toPolygon(ring: readonly CoordinateDto[]): GeoJSON.FeatureCollection {
  if (ring.length < 4 || !Coordinate.IsClosedLoop(ring)) return emptyFeatures;
  const positions = unwrapRing(ring.map(Coordinate.DtoToArray)).map(([x, y]) => [x, y]);
  const geometry: GeoJSON.Polygon = { type: "Polygon", coordinates: [positions] };
  return { type: "FeatureCollection", features: [{ type: "Feature", properties: {}, geometry }] };
}
