import { GeoServiceStatus } from "#core/errors/GeoServiceStatus.ts";
import { GeoCoordStatus } from "./GeoCoordStatus.ts";

/** What a conversion's status is as a number that errors have. */
export function mapToGeoServiceStatus(status: GeoCoordStatus): GeoServiceStatus {
  const name = Object.entries(GeoCoordStatus).find(([, value]) => value === status)?.[0];
  if (name === undefined) throw new Error("GeoCoordStatus -> GeoServiceStatus - Missing enum conversion");
  return name === "NoGCSDefined"
    ? GeoServiceStatus.NoGeoLocation
    : GeoServiceStatus[name as keyof typeof GeoServiceStatus];
}
