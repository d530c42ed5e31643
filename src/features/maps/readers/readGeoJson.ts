import { WebMercator } from "#common/geo/WebMercator.ts";
import { isRecord } from "#core/json/isRecord.ts";
import { GeoJSONGeometryUtils } from "#features/maps/formats/GeoJSONGeometryUtils.ts";
import { readJsonList } from "#frontend/maps/imagery/readJsonList.ts";
import { createRecordOfJson } from "#frontend/property/createRecordOfJson.ts";
import type { FeatureShape, ReadFeature } from "./ArcGisFeatureReader.ts";

/** A feature whose positions are in metres of EPSG:3857. */
export interface GeoJsonFeature extends ReadFeature {
  readonly shape: FeatureShape;
  /** Left, bottom, right and top. */
  readonly bounds: readonly [number, number, number, number];
}

/** Far beyond the edge of the map, in degrees. */
const maxLatitude = 89;

/** Reads the features of a collection that have a geometry. A collection of geometries becomes several features. */
export function readGeoJson(json: Readonly<Record<string, unknown>>): GeoJsonFeature[] {
  return readJsonList(json.features).flatMap(({ id, properties, geometry }) => {
    const values = { ...(id !== undefined && { id }), ...(isRecord(properties) ? properties : {}) };
    const attributes = Object.entries(values).map(([name, value]) => createRecordOfJson(name, value));
    return readGeometries(geometry).map((shape) => ({ attributes, shape, bounds: getBounds(shape) }));
  });
}

function readGeometries(geometry: unknown): FeatureShape[] {
  if (!isRecord(geometry)) return [];
  if (geometry.type === "GeometryCollection") return readJsonList(geometry.geometries).flatMap(readGeometries);
  const typed = { type: String(geometry.type) };
  const kind = GeoJSONGeometryUtils.isPoint(typed)
    ? "point"
    : GeoJSONGeometryUtils.isFilled(typed)
      ? "area"
      : GeoJSONGeometryUtils.isRingOrPath(typed)
        ? "path"
        : undefined;
  if (!kind) return [];
  const lengths: number[] = [];
  const coordinates: number[] = [];
  collect(geometry.coordinates, lengths, coordinates);
  return coordinates.length === 0 ? [] : [{ kind, lengths, coordinates, stride: 2, isRelative: false }];
}

/** Lists of positions become lines, however deep they lie. */
function collect(value: unknown, lengths: number[], coordinates: number[]): void {
  if (!Array.isArray(value) || value.length === 0) return;
  const isPosition = (item: unknown): item is number[] => Array.isArray(item) && typeof item[0] === "number";
  const positions = isPosition(value) ? [value] : value.filter(isPosition);
  for (const [longitude, latitude] of positions) {
    // The poles are infinitely far away on the map, and areas that cover the earth reach them.
    const shown = Math.min(Math.max(latitude, -maxLatitude), maxLatitude);
    coordinates.push(WebMercator.getEPSG3857X(longitude), WebMercator.getEPSG3857Y(shown));
  }
  if (positions.length > 0) lengths.push(positions.length);
  else for (const item of value) collect(item, lengths, coordinates);
}

function getBounds({ coordinates }: FeatureShape): GeoJsonFeature["bounds"] {
  let [left, bottom, right, top] = [Infinity, Infinity, -Infinity, -Infinity];
  for (let i = 0; i < coordinates.length; i += 2) {
    left = Math.min(left, coordinates[i]);
    right = Math.max(right, coordinates[i]);
    bottom = Math.min(bottom, coordinates[i + 1]);
    top = Math.max(top, coordinates[i + 1]);
  }
  return [left, bottom, right, top];
}
