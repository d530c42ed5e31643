/*
 * Each call takes the box around one set of points, widens the total box by it, and hands its
 * three side lengths to one accumulator per axis.
 */
import type { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { UsageSums } from "#geometry/numerics/UsageSums.ts";

/** How large many sets of points are along the axes. */
export class RangeLengthData {
  /** The box around all points. */
  readonly range: Range3d = Range3d.createNull();
  readonly xSums: UsageSums = new UsageSums();
  readonly ySums: UsageSums = new UsageSums();
  readonly zSums: UsageSums = new UsageSums();
  /**
   * Scratch space, reused so that calls needn't allocate a box.
   */
  private readonly workRange = Range3d.createNull();

  accumulateGrowableXYZArrayRange(points: GrowableXYZArray): void {
    points.setRange(this.workRange);
    this.range.extendRange(this.workRange);
    this.xSums.accumulate(this.workRange.xLength());
    this.ySums.accumulate(this.workRange.yLength());
    this.zSums.accumulate(this.workRange.zLength());
  }
}
