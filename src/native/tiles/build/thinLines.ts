import { endOfPolyline } from "#common/tile/VxtlDocumentProps.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import { type LineShape, type Matrix3x4, transformPoints } from "#native/tiles/shapes/Shape.ts";
import type { Symbology } from "./TileBuilder.ts";

/** Lines on their way into a tile. */
export interface PlacedLines {
  readonly shape: LineShape;
  /** From the shape's coordinates to the tree's. */
  readonly matrix: Matrix3x4;
  readonly symbology: Symbology;
}

/** Lines that would cover a larger part of the tile are thinned. */
const maxCover = 0.1;
/** How far lines lie apart then, in pixels: with more, slopes have another colour than with all lines. */
const minSpacing = 5;
/** The same where they would cover all: from as far as that, people want to see what lies there. */
const maxSpacing = 10;

/**
 * A line is as broad as a pixel from as far as one looks: a field of them would hide all that lies there. Where they are so
 * dense, this leaves out those that run beside another one of the same look. Returns `undefined` where they aren't.
 * @param range that of the tile
 * @param pixel in metres
 */
export function thinLines<T extends PlacedLines>(lines: readonly T[], range: Range3d, pixel: number): T[] | undefined {
  const [x, y, z] = range.diagonal().toArray();
  let length = 0;
  for (const { shape, matrix } of lines)
    if (!shape.isPoints) length += measureLength(shape) * Math.hypot(matrix[0], matrix[4], matrix[8]);
  const cover = (length * pixel) / Math.max(x * y, y * z, z * x);
  if (!(cover > maxCover)) return undefined;
  // Half of a tile is often empty.
  const spacing = Math.min(Math.max(minSpacing, 4 * maxSpacing * cover), maxSpacing);
  const fields = new Map<Symbology, LineField>();
  return lines.flatMap((line) => {
    const { shape, matrix, symbology } = line;
    if (shape.isPoints) return line;
    const field = fields.get(symbology) ?? new LineField(range, spacing * pixel);
    fields.set(symbology, field);
    const kept = field.take(transformPoints(shape.points, matrix), shape.lines);
    if (kept.length === 0) return [];
    return kept.length === shape.lines.length ? line : { ...line, shape: { ...shape, lines: Uint32Array.from(kept) } };
  });
}

function measureLength({ points, lines }: LineShape): number {
  let length = 0;
  for (let i = 0; i + 1 < lines.length; i++) {
    if (lines[i] === endOfPolyline || lines[i + 1] === endOfPolyline) continue;
    const a = 3 * lines[i];
    const b = 3 * lines[i + 1];
    const x = points[b] - points[a];
    const y = points[b + 1] - points[a + 1];
    const z = points[b + 2] - points[a + 2];
    length += Math.sqrt(x * x + y * y + z * z);
  }
  return length;
}

/** Lines of one look, by the cells that they run through and their directions there. */
class LineField {
  private readonly taken = new Set<number>();
  private readonly range: Range3d;
  private readonly cellSize: number;
  /** Of the line that is looked at. */
  private readonly cells = new Set<number>();

  constructor(range: Range3d, cellSize: number) {
    this.range = range;
    this.cellSize = cellSize;
  }

  /** Returns the polylines that don't run beside one from before for more than half of their way. */
  take(points: Float64Array, lines: Uint32Array): number[] {
    const kept: number[] = [];
    for (let start = 0; start < lines.length; ) {
      let end = lines.indexOf(endOfPolyline, start);
      if (end < 0) end = lines.length;
      this.findCells(points, lines, start, end);
      let common = 0;
      for (const cell of this.cells) if (this.taken.has(cell)) common++;
      if (common <= this.cells.size / 2) {
        for (const cell of this.cells) this.taken.add(cell);
        for (let i = start; i < Math.min(end + 1, lines.length); i++) kept.push(lines[i]);
      }
      start = end + 1;
    }
    return kept;
  }

  private findCells(points: Float64Array, lines: Uint32Array, start: number, end: number): void {
    const { cells, cellSize } = this;
    const { low, high } = this.range;
    cells.clear();
    for (let i = start; i + 1 < end; i++) {
      const a = 3 * lines[i];
      const b = 3 * lines[i + 1];
      const x = points[b] - points[a];
      const y = points[b + 1] - points[a + 1];
      const z = points[b + 2] - points[a + 2];
      const length = Math.sqrt(x * x + y * y + z * z);
      const direction = Math.abs(z) > length / 2 ? 4 : (Math.round((4 * Math.atan2(y, x)) / Math.PI) + 4) % 4;
      const steps = Math.max(Math.ceil(length / cellSize), 1);
      for (let step = 0; step < steps; step++) {
        const part = (step + 0.5) / steps;
        const px = points[a] + part * x;
        const py = points[a + 1] + part * y;
        const pz = points[a + 2] + part * z;
        if (px < low.x || px > high.x || py < low.y || py > high.y || pz < low.z || pz > high.z) continue;
        // Neighbours have the same cells. A tile has fewer than 512 a side, and sets of short numbers are fast.
        const column = ((Math.floor(px / cellSize) & 511) << 9) | (Math.floor(py / cellSize) & 511);
        cells.add((column << 12) | ((Math.floor(pz / cellSize) & 511) << 3) | direction);
      }
    }
  }
}
