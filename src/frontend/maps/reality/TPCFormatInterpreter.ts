/*
 * Opens point clouds and finds out where on the earth they lie. On opening, the system that the
 * file's text needs is looked up in the reality services, entered in the shared registry and read
 * at once, and the reader is given the result. The extents come from turning the bounds of the
 * file into WGS84 degrees and from there into earth-centred coordinates.
 */
import { Cartographic } from "#common/geo/Cartographic.ts";
import type { CoordinateSystemDefinition } from "#common/geo/CoordinateSystemDefinition.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { CRS } from "#pointcloud/crs/CRS.ts";
import { createKnownCRS } from "#pointcloud/crs/createKnownCRS.ts";
import { parseCRSCode, Registry } from "#pointcloud/crs/Registry.ts";
import { findNeededSystem, readCRSText } from "#pointcloud/crs/readCRSText.ts";
import { TarsiCrsTransform } from "#pointcloud/crs/TarsiCrsTransform.ts";
import { FileReader } from "#pointcloud/file/FileReader.ts";
import type { FileRecord } from "#pointcloud/file/fileRecord.ts";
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
    const crs = await loadCoordinateSystem(fileReader.record);
    return new TPCReader(fileReader, undefined, undefined, crs);
  },

  getSpatialLocationAndExtents(reader: TPCReader): SpatialLocationAndExtents {
    const bounds = reader.getFileBounds();
    const worldRange = Range3d.createNull();
    const corner = new Coordinate();
    // All eight corners are needed: axes of a map projection are tilted against the earth-centred
    // ones, so two opposite corners wouldn't span the range.
    for (let i = 0; i < 8; i++) {
      bounds.getCorner(i, corner);
      const { longitude, latitude, height } = toWgs84(reader, corner);
      worldRange.extend(Cartographic.fromDegrees({ longitude, latitude, height }).toEcef());
    }
    return { worldRange, isGeolocated: true, location: toWgs84(reader, bounds.getCenter()) };
  },
};

/** Loads the coordinate system of a file, if the file needs more of it than it says. */
async function loadCoordinateSystem({ crs: text, bounds }: FileRecord): Promise<CRS | undefined> {
  const system = findNeededSystem(text);
  // No lookup happens for a text that needs nothing, or for WGS84 itself.
  if (system === undefined || system === CRS.WGS84_2D_CRS_CODE) return undefined;
  const definition = await realityServices.findCoordinateSystem?.(system);
  if (!definition) return undefined;
  const crs = readWithDefinition(text, system, definition);
  if (!definition.dependsOnPlace) return crs;
  const place = new Coordinate();
  // The general definition is good enough to tell the region, as a datum that is somewhat off
  // moves the place only a little. The result has longitude in x and latitude in y.
  TarsiCrsTransform.transformCRS(crs, bounds.getCenter(), Registry.getCRS(CRS.WGS84_2D_CRS_CODE), place);
  const local = await realityServices.findCoordinateSystem?.(system, { x: place.x, y: place.y });
  // Without an answer for the place, the system read by the general definition stands.
  return local ? readWithDefinition(text, system, local) : crs;
}

/** Adds what a text needs to the registry, and reads it at once: a file from elsewhere may need it otherwise. */
function readWithDefinition(text: string, system: number | string, definition: CoordinateSystemDefinition): CRS {
  // A text that is no code brings its own projection, so a definition in plain degrees can only
  // add the datum shift. A code such as EPSG:26710 has nothing but its number, so the whole system
  // is registered under that.
  const isDatumOfText = parseCRSCode(text) === undefined && definition.proj4.includes("+proj=longlat");
  if (isDatumOfText) Registry.addDatumShift(system, definition.proj4);
  else if (typeof system === "number") createKnownCRS(system, definition);
  return readCRSText(text);
}

function toWgs84(reader: TPCReader, point: Coordinate): { longitude: number; latitude: number; height: number } {
  const place = new Coordinate();
  // The system comes from the reader, so the one settled on opening takes effect here.
  TarsiCrsTransform.transformCRS(reader.getFileCRS(), point, Registry.getCRS(4326), place);
  return { longitude: place.x, latitude: place.y, height: place.z };
}
