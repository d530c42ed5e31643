import { WebMercatorProjection } from "#common/geo/WebMercatorProjection.ts";
import { type LongitudeLatitude, loadWorldOutlines, type WorldOutlines } from "#common/geo/worldOutlines.ts";
import { Constant } from "#geometry/foundation/Constant.ts";

const colors = {
  sea: "#d3e0ea",
  land: "#f2f0e9",
  coast: "#a9bccb",
  border: "#c3b9a8",
  name: "#6b6558",
  halo: "#f2f0e9cc",
  fineGrid: "#e7e4da",
  coarseGrid: "#d6d2c5",
} as const;
const font = '"Inter Variable", "Noto Sans", sans-serif';
/** From this level on the coast is too coarse to be shown: there is plain ground with a grid. */
const groundLevel = 10;
const earthCircumference = 2 * Math.PI * Constant.earthRadiusWGS84.equator;

export interface WorldTile {
  readonly level: number;
  readonly column: number;
  readonly row: number;
  /** The edge of the picture, in pixels. */
  readonly size: number;
}

type Pixels = OffscreenCanvasRenderingContext2D;
/** Pairs of coordinates in fractions of the map. */
type Outline = Float64Array;

interface Shape {
  readonly points: Outline;
  readonly left: number;
  readonly right: number;
  readonly top: number;
  readonly bottom: number;
}

/** Draws a tile of the map that needs no service: a world of countries and, close up, a grid on the ground. */
export async function drawWorldTile(tile: WorldTile): Promise<ImageBitmap> {
  const canvas = new OffscreenCanvas(tile.size, tile.size);
  const pixels = canvas.getContext("2d", { alpha: false });
  if (!pixels) throw new Error("The worker can't draw pictures");
  if (tile.level < groundLevel) {
    painter ??= loadWorldOutlines().then((outlines) => new WorldPainter(outlines));
    (await painter).draw(pixels, tile);
  } else drawGrid(pixels, tile);
  return canvas.transferToImageBitmap();
}

let painter: Promise<WorldPainter> | undefined;

/** Draws land, with borders and names of countries. */
class WorldPainter {
  private readonly land: readonly (readonly Shape[])[];
  private readonly borders: readonly Shape[];
  private readonly countries: readonly { readonly name: string; readonly x: number; readonly y: number }[];

  constructor({ land, borders, countries }: WorldOutlines) {
    this.land = land.map((rings) => rings.map(toShape));
    this.borders = borders.map(toShape);
    this.countries = countries.map(({ name, place }) => {
      const [x, y] = toShape([place]).points;
      return { name, x, y };
    });
  }

  draw(pixels: Pixels, tile: WorldTile): void {
    const { size } = tile;
    pixels.fillStyle = colors.sea;
    pixels.fillRect(0, 0, size, size);
    pixels.lineJoin = "round";
    pixels.fillStyle = colors.land;
    pixels.strokeStyle = colors.coast;
    pixels.lineWidth = size / 256;
    pixels.beginPath();
    for (const rings of this.land) for (const ring of rings) addShape(pixels, ring, tile, true);
    pixels.fill("evenodd");
    pixels.stroke();
    pixels.strokeStyle = colors.border;
    pixels.beginPath();
    for (const border of this.borders) addShape(pixels, border, tile, false);
    pixels.stroke();
    this.drawNames(pixels, tile);
  }

  /**
   * Writes the names of places, the larger countries first: a name that would lie on another is left out. All tiles of a
   * level agree on that.
   */
  private drawNames(pixels: Pixels, { level, column, row, size }: WorldTile): void {
    const scale = 2 ** level * size;
    const height = (size / 256) * Math.min(15, 10 + level);
    pixels.font = `500 ${height}px ${font}`;
    pixels.textAlign = "center";
    pixels.textBaseline = "middle";
    pixels.fillStyle = colors.name;
    pixels.strokeStyle = colors.halo;
    pixels.lineWidth = height / 4;
    const boxes: { x: number; y: number; width: number }[] = [];
    const count = level < 2 ? 10 * 4 ** level : this.countries.length;
    for (const { name, x, y } of this.countries.slice(0, count)) {
      const { width } = pixels.measureText(name);
      // Whole within one tile: the neighbours may be of another level.
      const box = { x: fitIntoTile(x * scale, size, width / 2), y: fitIntoTile(y * scale, size, height), width };
      const isTaken = boxes.some(
        (other) =>
          Math.abs(other.y - box.y) < 1.6 * height && Math.abs(other.x - box.x) < (other.width + width) / 2 + height,
      );
      if (isTaken) continue;
      boxes.push(box);
      const [left, top] = [box.x - column * size, box.y - row * size];
      if (left < 0 || left > size || top < 0 || top > size) continue;
      pixels.strokeText(name, left, top);
      pixels.fillText(name, left, top);
    }
  }
}

/** Moves the middle of something as far as needed for it not to reach over the sides of the tile that its middle is in. */
function fitIntoTile(middle: number, tileSize: number, halfSize: number): number {
  const start = Math.floor(middle / tileSize) * tileSize;
  const margin = Math.min(halfSize + 2, tileSize / 2);
  return Math.min(Math.max(middle, start + margin), start + tileSize - margin);
}

/**
 * Draws lines each 10 km, 1 km, 100 m or 10 m, as fits the level, and each tenth one stronger. They are counted again in
 * each tile of `groundLevel`, as degrees of longitude have other lengths further north.
 */
function drawGrid(pixels: Pixels, { level, column, row, size }: WorldTile): void {
  pixels.fillStyle = colors.land;
  pixels.fillRect(0, 0, size, size);
  const step = 2 ** (level - groundLevel);
  const [baseColumn, baseRow] = [Math.floor(column / step), Math.floor(row / step)];
  const angle = 2 * Math.PI * (0.5 - (baseRow + 0.5) / 2 ** groundLevel);
  const latitude = WebMercatorProjection.mercatorAngleToGeodeticLatitude(angle);
  const pixelsPerMetre = (2 ** level * size) / (earthCircumference * Math.cos(latitude));
  const spacing = 10 ** Math.ceil(Math.log10(size / 12 / pixelsPerMetre));
  const left = (column - baseColumn * step) * size;
  const top = (row - baseRow * step) * size;
  for (const [distance, color] of [
    [spacing, colors.fineGrid],
    [10 * spacing, colors.coarseGrid],
  ] as const) {
    const gap = distance * pixelsPerMetre;
    pixels.strokeStyle = color;
    pixels.lineWidth = size / 256;
    pixels.beginPath();
    for (let i = Math.floor(left / gap); i * gap <= left + size; i++) addLine(pixels, i * gap - left, 0, 0, size);
    for (let i = Math.floor(top / gap); i * gap <= top + size; i++) addLine(pixels, 0, i * gap - top, size, 0);
    pixels.stroke();
  }
}

function addLine(pixels: Pixels, x: number, y: number, width: number, height: number): void {
  pixels.moveTo(x, y);
  pixels.lineTo(x + width, y + height);
}

function toShape(line: readonly LongitudeLatitude[]): Shape {
  const points = new Float64Array(line.length * 2);
  let [left, right, top, bottom] = [Infinity, -Infinity, Infinity, -Infinity];
  for (const [i, [longitude, latitude]] of line.entries()) {
    const x = longitude / 360 + 0.5;
    const radians = (latitude * Math.PI) / 180;
    const angle = WebMercatorProjection.geodeticLatitudeToMercatorAngle(radians);
    // What lies beyond the map must not look like a coast along its edge.
    const isBeyond = Math.abs(radians) > WebMercatorProjection.maximumLatitude;
    const y = 0.5 - angle / (2 * Math.PI) - (isBeyond ? Math.sign(latitude) : 0);
    points[2 * i] = x;
    points[2 * i + 1] = y;
    left = Math.min(left, x);
    right = Math.max(right, x);
    top = Math.min(top, y);
    bottom = Math.max(bottom, y);
  }
  return { points, left, right, top, bottom };
}

/** Adds a line as often as it is seen: what crosses 180° has its other end on the other side of the map. */
function addShape(pixels: Pixels, shape: Shape, { level, column, row, size }: WorldTile, isClosed: boolean): void {
  const numTiles = 2 ** level;
  const margin = 0.02;
  const [west, east] = [(column - margin) / numTiles, (column + 1 + margin) / numTiles];
  const [north, south] = [(row - margin) / numTiles, (row + 1 + margin) / numTiles];
  if (shape.bottom < north || shape.top > south) return;
  const { points } = shape;
  for (let turn = -1; turn <= 1; turn++) {
    if (shape.right + turn < west || shape.left + turn > east) continue;
    const scale = numTiles * size;
    const left = column * size - turn * scale;
    const top = row * size;
    pixels.moveTo(points[0] * scale - left, points[1] * scale - top);
    for (let i = 2; i < points.length; i += 2) pixels.lineTo(points[i] * scale - left, points[i + 1] * scale - top);
    if (isClosed) pixels.closePath();
  }
}
