/** The smallest distance between two lines, in pixels. */
const minSpacing = 40;
const metersPerDegree = 111_195;
/** The size of a pixel at zoom 0 on the equator, in metres. */
const widestPixel = 78_271.5;

export interface Grid {
  /** Equal for equal grids. */
  readonly key: string;
  readonly features: GeoJSON.FeatureCollection;
}

/**
 * Returns lines to the north and east whose spacing is a power of ten in metres. They reach beyond the view, so that they are
 * there while people move it. Every tenth one is a main line.
 */
export function createGrid([west, south, east, north]: readonly number[], zoom: number): Grid {
  // Lines stay where they are while people move within a degree.
  const cosine = Math.cos((Math.round((south + north) / 2) * Math.PI) / 180);
  const spacing = 10 ** Math.ceil(Math.log10((minSpacing * widestPixel * cosine) / 2 ** zoom));
  const [width, height] = [east - west, north - south];
  const step = spacing / metersPerDegree;
  const columns = listMultiples(west - width, east + width, step / cosine);
  const rows = listMultiples(south - height, north + height, step);
  const lines = [
    ...columns.map(({ value, isMain }) => toLine(isMain, [value, south - height], [value, north + height])),
    ...rows.map(({ value, isMain }) => toLine(isMain, [west - width, value], [east + width, value])),
  ];
  const key = [spacing, columns[0]?.value, columns.at(-1)?.value, rows[0]?.value, rows.at(-1)?.value].join();
  return { key, features: { type: "FeatureCollection", features: lines } };
}

function listMultiples(low: number, high: number, step: number): { value: number; isMain: boolean }[] {
  const first = Math.ceil(low / step);
  const count = Math.max(Math.floor(high / step) - first + 1, 0);
  return Array.from({ length: count }, (_, i) => ({ value: (first + i) * step, isMain: (first + i) % 10 === 0 }));
}

function toLine(isMain: boolean, ...coordinates: GeoJSON.Position[]): GeoJSON.Feature {
  return { type: "Feature", properties: { isMain }, geometry: { type: "LineString", coordinates } };
}
