import type { CoordinateDto, PlaceRecord, SnapshotOptions } from "#clients/site/siteRecords.ts";
import { loadWorldOutlines } from "#common/geo/worldOutlines.ts";
import { escapeHtml } from "#core/escapeHtml.ts";

/** From here on the outlines of the world are too coarse: all is land. */
const nearZoom = 9;
/** How many letters of the size of names are as wide as a picture is: it may be shown smaller than it is. */
const letters = 35;

/** Draws the land around a place as SVG, with its towns, and a pin on the place unless `pinScale` is 0. */
export async function drawSnapshot(
  center: CoordinateDto,
  { width, height, zoom, pinScale }: SnapshotOptions,
  findTowns: (low: CoordinateDto, high: CoordinateDto) => Promise<readonly PlaceRecord[]>,
): Promise<string> {
  const size = 256 * 2 ** zoom;
  const middle = project(center, size);
  const toPicture = (place: CoordinateDto) => {
    const { x, y } = project(place, size);
    return { x: Math.round(x - middle.x + width / 2), y: Math.round(y - middle.y + height / 2) };
  };
  const isSeen = ({ x, y }: { x: number; y: number }) => x >= 0 && x <= width && y >= 0 && y <= height;
  const land: string[] = [];
  if (zoom < nearZoom)
    for (const ring of (await loadWorldOutlines()).land.flat()) {
      const all = ring.map(([longitude, latitude]) => toPicture({ longitude, latitude }));
      const places = all.filter(({ x, y }, i) => x !== all[i - 1]?.x || y !== all[i - 1]?.y);
      const [low, high] = places.reduce(([low, high], { x }) => [Math.min(low, x), Math.max(high, x)], [size, -size]);
      // The earth goes on beyond both of its edges.
      for (const shift of [-size, 0, size])
        if (places.length > 2 && low + shift < width && high + shift > 0)
          land.push(`M${places.map(({ x, y }) => `${x + shift} ${y}`).join("L")}Z`);
    }
  const [east, north] = [((width / 2) * 360) / size, ((height / 2) * 360) / size];
  const towns = await findTowns(
    { longitude: center.longitude - east, latitude: center.latitude - north },
    { longitude: center.longitude + east, latitude: center.latitude + north },
  );
  const letter = Math.round(width / letters);
  const named: { x: number; y: number; name: string }[] = [];
  for (const { name, location } of towns) {
    const point = toPicture(location);
    const isFree = named.every(
      ({ x, y }) => Math.abs(x - point.x) > 10 * letter || Math.abs(y - point.y) > 1.5 * letter,
    );
    if (isSeen(point) && isFree) named.push({ ...point, name });
  }
  const labels = named.map(
    ({ x, y, name }) =>
      `<circle cx="${x}" cy="${y}" r="${letter / 5}"/><text x="${x + letter / 2}" y="${y + letter / 3}">${escapeHtml(name)}</text>`,
  );
  const pin = `<path transform="translate(${width / 2} ${height / 2}) scale(${(pinScale * letter) / 12})" d="M0 0C-6-8-11-13-11-19a11 11 0 0 1 22 0C11-13 6-8 0 0z" fill="#c2410c" stroke="#fff"/>`;
  return (
    `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}">` +
    `<path fill="${zoom < nearZoom ? "#c6dbeb" : "#f0f3f4"}" d="M0 0h${width}v${height}H0z"/>` +
    `<path fill="#f0f3f4" fill-rule="evenodd" stroke="#b9c6d1" d="${land.join("")}"/>` +
    `<g fill="#4a5f74" font-family="sans-serif" font-size="${letter}">${labels.join("")}</g>${pinScale > 0 ? pin : ""}</svg>`
  );
}

/** Returns where a place lies on a square map of the earth. */
function project({ longitude, latitude }: CoordinateDto, size: number): { x: number; y: number } {
  const angle = (Math.min(Math.max(latitude, -85), 85) * Math.PI) / 180;
  return { x: ((longitude + 180) / 360) * size, y: ((1 - Math.asinh(Math.tan(angle)) / Math.PI) / 2) * size };
}
