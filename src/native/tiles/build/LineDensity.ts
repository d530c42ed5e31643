import type { Range3d } from "#geometry/foundation/Range3d.ts";

/** How many cells a tile has along its diagonal. Seen in the size that the tile is meant for, they measure 32 pixels. */
const cellsAlong = 16;
/** Lines that are farther apart than this part of a cell are single ones. */
const singleShare = 0.6;
/** Fields of lines are broader than this, in cells; lines in a narrower bundle are seen as one. */
const bundleBreadth = 2;
/** Beside a bundle there are fewer lines than this share of it. */
const bundleShare = 1 / 40;
/** Half a power of two between one code and the next, from a centimetre on. */
const smallestGap = 0.01;
const maxCode = 31;

/**
 * How close to each other lines run that look alike, in a tile that is seen from above. It is a matter of the ground, whatever
 * the size of the tile: neighbours agree about lines that lead from one to the other.
 */
export class LineDensity {
  private readonly lowX: number;
  private readonly lowY: number;
  private readonly columns: number;
  private readonly rows: number;
  private readonly cellX: number;
  private readonly cellY: number;
  /**
   * For each cell, the length of its lines in metres, and the same times the cosine and the sine of twice their direction: so
   * it tells of any direction how many lines run along it.
   */
  private readonly sums: Float64Array;

  /** @param origin of the lines' coordinates, in those of the range */
  constructor({ low, high }: Range3d, [originX, originY]: readonly number[]) {
    const [x, y] = [high.x - low.x, high.y - low.y];
    const size = Math.hypot(x, y, high.z - low.z) / cellsAlong || 1;
    this.lowX = low.x - originX;
    this.lowY = low.y - originY;
    this.columns = Math.max(Math.round(x / size), 1);
    this.rows = Math.max(Math.round(y / size), 1);
    this.cellX = x / this.columns || 1;
    this.cellY = y / this.rows || 1;
    this.sums = new Float64Array(3 * this.columns * this.rows);
  }

  add(x0: number, y0: number, x1: number, y1: number): void {
    const { sums } = this;
    const [x, y] = [x1 - x0, y1 - y0];
    const length = Math.sqrt(x * x + y * y);
    if (length === 0) return;
    const steps = this.countSteps(length);
    const part = length / steps;
    const cosine = (part * (x * x - y * y)) / (length * length);
    const sine = (part * 2 * x * y) / (length * length);
    for (let i = 0.5; i < steps; i++) {
      const column = Math.floor((x0 + (i / steps) * x - this.lowX) / this.cellX);
      const row = Math.floor((y0 + (i / steps) * y - this.lowY) / this.cellY);
      // Some reach out of the tile a little.
      const at = 3 * (limit(row, this.rows) * this.columns + limit(column, this.columns));
      sums[at] += part;
      sums[at + 1] += cosine;
      sums[at + 2] += sine;
    }
  }

  /** How far such lines are from each other along a segment, as a code of 5 bits; 0 where it is a single one. */
  findGapCode(x0: number, y0: number, x1: number, y1: number): number {
    const { cellX, cellY } = this;
    const [x, y] = [x1 - x0, y1 - y0];
    const length = Math.sqrt(x * x + y * y);
    if (length === 0) return 0;
    const steps = this.countSteps(length);
    const cosine = (x * x - y * y) / (length * length);
    const sine = (2 * x * y) / (length * length);
    const reachX = (cellX * x) / length;
    const reachY = (cellY * y) / length;
    let sum = 0;
    for (let i = 0.5; i < steps; i++) {
      const px = x0 + (i / steps) * x;
      const py = y0 + (i / steps) * y;
      // Where lines end, they fill only a part of the cell.
      const before = this.measure(px - reachX, py - reachY, cosine, sine);
      const after = this.measure(px + reachX, py + reachY, cosine, sine);
      const own = Math.max(this.measure(px, py, cosine, sine), before, after, 0);
      // Measured in all directions: other lines may bend.
      const left = this.measure(px - bundleBreadth * reachY, py + bundleBreadth * reachX, 0, 0);
      const right = this.measure(px + bundleBreadth * reachY, py - bundleBreadth * reachX, 0, 0);
      const beside = Math.max(left, right);
      if (beside < 0 || beside > bundleShare * own) sum += own;
    }
    const gap = (steps * cellX * cellY) / sum;
    if (gap > singleShare * Math.min(cellX, cellY)) return 0;
    return Math.min(Math.max(Math.round(2 * Math.log2(gap / smallestGap)), 1), maxCode);
  }

  /** The length of the lines in the cell at a point that run in a direction; of others, a part counts. -1 outside of the tile. */
  private measure(x: number, y: number, cosine: number, sine: number): number {
    const { sums, columns } = this;
    const column = Math.floor((x - this.lowX) / this.cellX);
    const row = Math.floor((y - this.lowY) / this.cellY);
    if (column < 0 || column >= columns || row < 0 || row >= this.rows) return -1;
    const at = 3 * (row * columns + column);
    return (sums[at] + cosine * sums[at + 1] + sine * sums[at + 2]) / 2;
  }

  private countSteps(length: number): number {
    return Math.ceil((2 * length) / Math.min(this.cellX, this.cellY));
  }
}

function limit(index: number, count: number): number {
  return index < 0 ? 0 : index < count ? index : count - 1;
}
