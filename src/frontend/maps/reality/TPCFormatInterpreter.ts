import { Cartographic } from "#common/geo/Cartographic.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { createKnownCRS } from "#pointcloud/crs/createKnownCRS.ts";
import { parseCRSCode, Registry } from "#pointcloud/crs/Registry.ts";
import { findNeededSystem } from "#pointcloud/crs/readCRSText.ts";
import { TarsiCrsTransform } from "#pointcloud/crs/TarsiCrsTransform.ts";
import { FileReader } from "#pointcloud/file/FileReader.ts";
import { TPCReader } from "#pointcloud/file/TPCReader.ts";
import { UrlFileStorage } from "#pointcloud/file/UrlFileStorage.ts";
import { Coordinate } from "#pointcloud/space/Coordinate.ts";
import type { SpatialLocationAndExtents } from "./RealityDataSource.ts";
import { realityServices } from "./realityServices.ts";

/** Opens point clouds that are reached by signed addresses. */
export const TPCFormatInterpreter = {
  /** @param getUrl returns another address when the first one has run out */
  async getFileReaderFromBlobFileURL(url: string, getUrl = async () => url): Promise<TPCReader> {
    const fileReader = await FileReader.openFile(new UrlFileStorage(getUrl), url, true);
    await loadCoordinateSystem(fileReader.record.crs);
    return new TPCReader(fileReader);
  },

  getSpatialLocationAndExtents(reader: TPCReader): SpatialLocationAndExtents {
    const bounds = reader.getFileBounds();
    const worldRange = Range3d.createNull();
    const corner = new Coordinate();
    for (let i = 0; i < 8; i++) {
      bounds.getCorner(i, corner);
      const { longitude, latitude, height } = toWgs84(reader, corner);
      worldRange.extend(Cartographic.fromDegrees({ longitude, latitude, height }).toEcef());
    }
    return { worldRange, isGeolocated: true, location: toWgs84(reader, bounds.getCenter()) };
  },
};

/** Loads the coordinate system of a file, if the file needs more of it than it says. */
async function loadCoordinateSystem(text: string): Promise<void> {
  const system = findNeededSystem(text);
  if (system === undefined || (typeof system === "number" && Registry.hasCRS(system))) return;
  const definition = await realityServices.findCoordinateSystem?.(system);
  if (!definition) return;
  const isDatumOfText = parseCRSCode(text) === undefined && definition.proj4.includes("+proj=longlat");
  if (isDatumOfText) Registry.addDatumShift(system, definition.proj4);
  else if (typeof system === "number") createKnownCRS(system, definition);
}

function toWgs84(reader: TPCReader, point: Coordinate): { longitude: number; latitude: number; height: number } {
  const place = new Coordinate();
  TarsiCrsTransform.transformCRS(reader.getFileCRS(), point, Registry.getCRS(4326), place);
  return { longitude: place.x, latitude: place.y, height: place.z };
}
