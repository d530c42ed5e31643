import { Cartographic } from "#common/geo/Cartographic.ts";
import { isRecord } from "#core/json/isRecord.ts";
import type { PublisherProductInfo, SpatialLocationAndExtents } from "./RealityDataSource.ts";
import { expectTileset, readTileTransform, type TilesetTileProps } from "./tilesetSchema.ts";
import { readTileVolume } from "./tileVolumes.ts";

/** Below this distance from the middle of the earth, in metres, coordinates aren't those of a place on it. */
const minEarthRadius = 6_000_000;

/** Reads what the root document of a tileset says of the data. */
export const ThreeDTileFormatInterpreter = {
  getPublisherProductInfo(rootDocument: unknown): PublisherProductInfo {
    const root = isRecord(rootDocument) && isRecord(rootDocument.root) ? rootDocument.root : {};
    const info = isRecord(root.QXPublisherInfo) ? root.QXPublisherInfo : {};
    const get = (name: string) => String(info[name] ?? "");
    return { product: get("Product"), engine: get("Publisher"), version: get("Publisher Version") };
  },

  /** Throws for another kind of document. */
  getSpatialLocationAndExtents(rootDocument: unknown): SpatialLocationAndExtents {
    const { root } = expectTileset(rootDocument);
    const volume = readTileVolume(root.boundingVolume, readTileTransform(root.transform), undefined);
    if (!volume) throw new Error("The root tile of a tileset has no volume");
    const { range: worldRange } = volume;
    if (!isOnEarth(root)) return { worldRange, isGeolocated: false };
    const place = Cartographic.fromEcef(worldRange.center);
    const { longitudeDegrees: longitude = 0, latitudeDegrees: latitude = 0, height = 0 } = place ?? {};
    return { worldRange, isGeolocated: true, location: { longitude, latitude, height } };
  },
};

/** Whether the coordinates of a tileset are places on the earth. Those of others count from a point of their own. */
export function isOnEarth(root: TilesetTileProps): boolean {
  const volume = readTileVolume(root.boundingVolume, readTileTransform(root.transform), undefined);
  if (!volume) return false;
  const { center, low, high } = volume.range;
  // A tileset of the whole earth has its middle in that of the earth.
  return center.magnitude() > minEarthRadius || low.distance(high) > 2 * minEarthRadius;
}
