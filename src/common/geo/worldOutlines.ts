import type { Geometry } from "geojson";
import type { GeometryCollection, Topology } from "topojson-specification";

/** [longitude, latitude] in degrees. */
export type LongitudeLatitude = readonly [longitude: number, latitude: number];

/** Land and countries at a scale of 1 : 50 million. */
export interface WorldOutlines {
  /** Polygons, each as its outer ring and its holes. Longitudes go on beyond 180° where a ring crosses that line. */
  readonly land: readonly (readonly LongitudeLatitude[][])[];
  /** Lines between countries. They end at 180°. */
  readonly borders: readonly LongitudeLatitude[][];
  /** Countries with the middle of their largest part, the largest country first. */
  readonly countries: readonly CountryOutline[];
}

export interface CountryOutline {
  /** In English. */
  readonly name: string;
  /** Its number in ISO 3166, with three digits. Some disputed countries have none. */
  readonly code?: string;
  readonly place: LongitudeLatitude;
}

type WorldAtlas = Topology<{ land: GeometryCollection; countries: GeometryCollection<{ name: string }> }>;
type Ring = readonly (readonly number[])[];

let outlines: Promise<WorldOutlines> | undefined;

/** Returns the same outlines each time. They are loaded when they are first needed. */
export function loadWorldOutlines(): Promise<WorldOutlines> {
  outlines ??= readWorldAtlas();
  // What failed can be tried again.
  outlines.catch(() => {
    outlines = undefined;
  });
  return outlines;
}

async function readWorldAtlas(): Promise<WorldOutlines> {
  const [{ feature, mesh }, { default: data }] = await Promise.all([
    import("topojson-client"),
    import("world-atlas/countries-50m.json", { with: { type: "json" } }),
  ]);
  const atlas = data as unknown as WorldAtlas;
  const borders = mesh(atlas, atlas.objects.countries, (one, other) => one !== other);
  const countries = feature(atlas, atlas.objects.countries).features.map(({ id, properties, geometry }) => {
    const centers = toPolygons(geometry).map(([outer]) => findCenter(unwrapRing(outer)));
    return {
      name: properties.name,
      code: id === undefined ? undefined : String(id),
      ...centers.reduce((a, b) => (b.area > a.area ? b : a)),
    };
  });
  return {
    land: feature(atlas, atlas.objects.land)
      .features.flatMap(({ geometry }) => toPolygons(geometry))
      .map((rings) => rings.map(unwrapRing)),
    borders: borders.coordinates.flatMap(splitAtDateLine),
    countries: countries.toSorted((a, b) => b.area - a.area),
  };
}

function toPolygons(geometry: Geometry): Ring[][] {
  if (geometry.type === "Polygon") return [geometry.coordinates];
  return geometry.type === "MultiPolygon" ? geometry.coordinates : [];
}

/**
 * Returns the ring without its jump at 180°: longitudes go on beyond it. A ring around a pole is closed over the pole, as on a
 * flat map.
 */
export function unwrapRing(ring: Ring): LongitudeLatitude[] {
  const result: LongitudeLatitude[] = [];
  let shift = 0;
  let last = ring[0]?.[0] ?? 0;
  for (const [longitude, latitude] of ring) {
    if (longitude - last > 180) shift -= 360;
    else if (longitude - last < -180) shift += 360;
    last = longitude;
    result.push([longitude + shift, latitude]);
  }
  if (shift === 0) return result;
  const pole = result[0][1] < 0 ? -90 : 90;
  return [...result, [result[result.length - 1][0], pole], [result[0][0], pole], result[0]];
}

function splitAtDateLine(line: Ring): LongitudeLatitude[][] {
  const parts: LongitudeLatitude[][] = [[]];
  let last = line[0]?.[0] ?? 0;
  for (const [longitude, latitude] of line) {
    if (Math.abs(longitude - last) > 180) parts.push([]);
    last = longitude;
    parts[parts.length - 1].push([longitude, latitude]);
  }
  return parts.filter(({ length }) => length > 1);
}

/** The centroid, and the area on a flat map. */
function findCenter(ring: readonly LongitudeLatitude[]): { area: number; place: LongitudeLatitude } {
  let [area, x, y] = [0, 0, 0];
  for (let i = 1; i < ring.length; i++) {
    const [[x0, y0], [x1, y1]] = [ring[i - 1], ring[i]];
    const cross = x0 * y1 - x1 * y0;
    area += cross / 2;
    x += ((x0 + x1) * cross) / 6;
    y += ((y0 + y1) * cross) / 6;
  }
  const longitude = x / area;
  return { area: Math.abs(area), place: [longitude > 180 ? longitude - 360 : longitude, y / area] };
}
