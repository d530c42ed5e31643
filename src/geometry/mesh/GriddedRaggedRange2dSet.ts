import { Range2d } from "#geometry/foundation/Range2d.ts";

/** Takes a range that was found, with its tag. False ends the search. */
export type Range2dSearchHandler<Tag> = (range: Range2d, tag: Tag) => boolean;

/** Ranges with tags, in the order in which they were added. */
export class LinearSearchRange2dArray<Tag> {
  private readonly ranges: Range2d[] = [];
  private readonly tags: Tag[] = [];

  /** Keeps the range itself. */
  add(range: Range2d, tag: Tag): void {
    this.ranges.push(range);
    this.tags.push(tag);
  }

  /** Announces the ranges that contain a point. False when the handler ended the search. */
  searchXY(x: number, y: number, handler: Range2dSearchHandler<Tag>): boolean {
    return this.ranges.every((range, i) => !range.containsXY(x, y) || handler(range, this.tags[i]));
  }

  /** Announces the ranges that overlap another one. False when the handler ended the search. */
  searchRange2d(testRange: Range2d, handler: Range2dSearchHandler<Tag>): boolean {
    return this.ranges.every((range, i) => !range.intersectsRange(testRange) || handler(range, this.tags[i]));
  }

  extendTotalRange(total: Range2d): void {
    for (const range of this.ranges) total.extendRange(range);
  }
}

/** Many small ranges in a grid of blocks. A range may reach from its block into the next ones, but no farther. */
export class GriddedRaggedRange2dSet<Tag> {
  private readonly range: Range2d;
  private readonly numXEdge: number;
  private readonly numYEdge: number;
  /** Indexed by row and column */
  private readonly rangesInBlock: (LinearSearchRange2dArray<Tag> | undefined)[][];

  /**
   * @param range what the grid covers
   * @param numXEdge the number of columns
   */
  constructor(range: Range2d, numXEdge: number, numYEdge: number) {
    this.range = range.clone();
    this.numXEdge = numXEdge;
    this.numYEdge = numYEdge;
    this.rangesInBlock = Array.from({ length: numYEdge }, () => []);
  }

  /** The ranges that begin in a block; `undefined` outside of the grid. */
  getBlock(i: number, j: number): LinearSearchRange2dArray<Tag> | undefined {
    if (!(i >= 0 && i < this.numXEdge && j >= 0 && j < this.numYEdge)) return undefined;
    const row = this.rangesInBlock[j];
    row[i] ??= new LinearSearchRange2dArray();
    return row[i];
  }

  private findColumn(x: number): number {
    return findBlock(x, this.range.low.x, this.range.high.x, this.numXEdge);
  }

  private findRow(y: number): number {
    return findBlock(y, this.range.low.y, this.range.high.y, this.numYEdge);
  }

  /** Adds the range itself, not a copy. False for one that is too large for the blocks, or isn't inside the grid. */
  conditionalInsert(range: Range2d, tag: Tag): boolean {
    if (range.isNull || !this.range.containsRange(range)) return false;
    const i = this.findColumn(range.low.x);
    const j = this.findRow(range.low.y);
    if (this.findColumn(range.high.x) > i + 1 || this.findRow(range.high.y) > j + 1) return false;
    const block = this.getBlock(i, j);
    block?.add(range, tag);
    return block !== undefined;
  }

  /** Announces the ranges that contain a point. False when the handler ended the search. */
  searchXY(x: number, y: number, handler: Range2dSearchHandler<Tag>): boolean {
    const i = this.findColumn(x);
    const j = this.findRow(y);
    for (const [column, row] of [
      [i, j],
      [i - 1, j],
      [i, j - 1],
      [i - 1, j - 1],
    ]) {
      if (this.rangesInBlock[row]?.[column]?.searchXY(x, y, handler) === false) return false;
    }
    return true;
  }

  /** Announces the ranges that overlap another one. False when the handler ended the search. */
  searchRange2d(testRange: Range2d, handler: Range2dSearchHandler<Tag>): boolean {
    if (testRange.isNull) return true;
    const lastColumn = Math.min(this.findColumn(testRange.high.x), this.numXEdge - 1);
    const lastRow = Math.min(this.findRow(testRange.high.y), this.numYEdge - 1);
    for (let i = Math.max(0, this.findColumn(testRange.low.x) - 1); i <= lastColumn; i++) {
      for (let j = Math.max(0, this.findRow(testRange.low.y) - 1); j <= lastRow; j++) {
        if (this.rangesInBlock[j][i]?.searchRange2d(testRange, handler) === false) return false;
      }
    }
    return true;
  }

  /** The range of all ranges. */
  totalRange(result?: Range2d): Range2d {
    const total = Range2d.createNull(result);
    for (const row of this.rangesInBlock) for (const block of row) block?.extendTotalRange(total);
    return total;
  }
}

/** The block of a coordinate. The far edge belongs to the last block. */
function findBlock(value: number, low: number, high: number, count: number): number {
  if (value === high) return count - 1;
  return high > low ? Math.floor(((value - low) / (high - low)) * count) : 0;
}
