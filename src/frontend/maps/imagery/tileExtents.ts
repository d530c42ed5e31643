/*
 * Turns the row, column and zoom level of a web-mercator tile into the rectangle it covers, first
 * in degrees and then, by projecting those, in metres. Neighbours share their edges exactly,
 * because the right of column 3 is computed just as the left of column 4.
 */
import { WebMercator } from "#common/geo/WebMercator.ts";

/** In degrees. */
export interface TileExtent4326 {
  readonly longitudeLeft: number;
  readonly longitudeRight: number;
  readonly latitudeTop: number;
  readonly latitudeBottom: number;
}

/** In metres of EPSG:3857. */
export interface TileExtent3857 {
  readonly left: number;
  readonly right: number;
  readonly top: number;
  readonly bottom: number;
}

/** Returns what a tile of the web-mercator map covers. Row 0 lies in the north. */
export function getTileExtent4326(row: number, column: number, zoomLevel: number): TileExtent4326 {
  const count = 2 ** zoomLevel;
  const toLongitude = (x: number) => 360 * (x / count - 0.5);
  // Undoes the projection, in which latitudes aren't evenly spaced: at zoom level 1, row 0 begins
  // at about 85.05 degrees and row 1 at 0, the equator.
  const toLatitude = (y: number) => 90 - (360 * Math.atan(Math.exp(-2 * Math.PI * (0.5 - y / count)))) / Math.PI;
  return {
    longitudeLeft: toLongitude(column),
    longitudeRight: toLongitude(column + 1),
    latitudeTop: toLatitude(row),
    latitudeBottom: toLatitude(row + 1),
  };
}

export function getTileExtent3857(row: number, column: number, zoomLevel: number): TileExtent3857 {
  const { longitudeLeft, longitudeRight, latitudeTop, latitudeBottom } = getTileExtent4326(row, column, zoomLevel);
  return {
    left: WebMercator.getEPSG3857X(longitudeLeft),
    right: WebMercator.getEPSG3857X(longitudeRight),
    top: WebMercator.getEPSG3857Y(latitudeTop),
    bottom: WebMercator.getEPSG3857Y(latitudeBottom),
  };
}
