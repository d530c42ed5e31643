import { GeoCoordStatus } from "#common/geo/GeoCoordStatus.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";

/** Whether the backend can tell where places on the earth lie in the projection of a model. */
export async function getGcsConverterAvailable(varnix: VarnixConnection): Promise<boolean> {
  if (!varnix.geographicCoordinateSystem) return false;
  try {
    const converter = varnix.geoServices.getConverter("WGS84");
    const { varnixCoords } = (await converter?.getVarnixCoordinatesFromGeoCoordinates([{ x: 0, y: 0, z: 0 }])) ?? {};
    const status = varnixCoords?.length === 1 ? varnixCoords[0].s : GeoCoordStatus.NoGCSDefined;
    return status !== GeoCoordStatus.NoGCSDefined && status !== GeoCoordStatus.NoDatumConverter;
  } catch {
    return false;
  }
}
