import { crowdReach } from "#common/tile/crowdedTiles.ts";

/** Most models aren't crowded this densely anywhere: this many of their boxes tell. */
const sampleCount = 5000;
/** Where fewer of the samples are hidden, all elements count as exposed. */
const worthwhileShare = 0.02;
/** Limits the memory for large models, whose cells get larger instead. */
const maxCells = 2 ** 20;
/** Longer boxes hide nothing, in cells: most of them hold little. */
const maxLength = 8;
/** Which part of its box an element fills, seen from aside. */
const fillShare = 0.5;
/** What lies behind this many layers of others is still seen. */
const seenLayers = 1;
/** Fewer people look from below: that side counts as if this many more layers were there. */
const layersBelow = 1.4;
/** The share of the deepest elements that is worth showing: people may hide what is around them. */
const leastExposure = 1 / 32;

/**
 * How many of the boxes around each one have to be shown, from 0 to 1, so that a crowd looks the same from above and from
 * aside: all of those near its surface, and the fewer the more others there are on all sides.
 * @param boxes low x, y, z, high x, y, z of each
 */
export function measureExposure(boxes: Float64Array): Float32Array {
  const count = boxes.length / 6;
  const interval = Math.floor(count / sampleCount);
  if (interval > 1) {
    const samples = new Float64Array(6 * sampleCount);
    for (let i = 0; i < sampleCount; i++) samples.set(boxes.subarray(6 * interval * i, 6 * (interval * i + 1)), 6 * i);
    const hiddenCount = measureAmong(samples, interval).filter((exposure) => exposure < 0.5).length;
    if (hiddenCount < worthwhileShare * sampleCount) return new Float32Array(count).fill(1);
  }
  return measureAmong(boxes, 1);
}

/** @param weight how many boxes each one represents */
function measureAmong(boxes: Float64Array, weight: number): Float32Array {
  const crowd = new CrowdGrid(boxes);
  for (let at = 0; at < boxes.length; at += 6) crowd.add(boxes, at, weight);
  crowd.sumUp();
  const exposure = new Float32Array(boxes.length / 6);
  for (let i = 0; i < exposure.length; i++)
    exposure[i] = Math.min(Math.max(Math.exp(seenLayers - crowd.countLayers(boxes, 6 * i)), leastExposure), 1);
  return exposure;
}

/** How often boxes cover each cell of a grid, seen along each axis. */
class CrowdGrid {
  /** The side of a cell, in metres. */
  private readonly step: number;
  private readonly low: Float64Array;
  private readonly sizes: Uint32Array;
  /** From one cell to the next along each axis. */
  private readonly strides: Uint32Array;
  private readonly layers: readonly Float32Array[];
  private readonly cell = new Int32Array(3);

  constructor(boxes: Float64Array) {
    this.low = new Float64Array(3).fill(Infinity);
    const high = new Float64Array(3).fill(-Infinity);
    for (let at = 0; at < boxes.length; at += 6)
      for (let axis = 0; axis < 3; axis++) {
        if (boxes[at + axis] < this.low[axis]) this.low[axis] = boxes[at + axis];
        if (boxes[at + axis + 3] > high[axis]) high[axis] = boxes[at + axis + 3];
      }
    const sides = high.map((value, axis) => Math.max(value - this.low[axis], 1e-3));
    const count = Math.min(Math.max(boxes.length / 6, 1), maxCells);
    this.step = Math.cbrt((sides[0] * sides[1] * sides[2]) / count);
    // Flat ones are one cell high.
    for (let pass = 0; pass < 2; pass++) {
      const long = sides.filter((side) => side > this.step);
      this.step = Math.max(
        this.step,
        (long.reduce((area, side) => area * side, 1) / count) ** (1 / (long.length || 1)),
      );
    }
    this.sizes = Uint32Array.from(sides, (side) => Math.ceil(side / this.step) + 1);
    this.strides = Uint32Array.of(1, this.sizes[0], this.sizes[0] * this.sizes[1]);
    const cellCount = this.strides[2] * this.sizes[2];
    this.layers = [0, 1, 2].map(() => new Float32Array(cellCount));
  }

  add(boxes: Float64Array, at: number, weight: number): void {
    const { step, low, layers, strides } = this;
    const x = boxes[at + 3] - boxes[at];
    const y = boxes[at + 4] - boxes[at + 1];
    const z = boxes[at + 5] - boxes[at + 2];
    if (Math.max(x, y, z) > maxLength * step) return;
    // What is flat may be a bent or slanting bar.
    const thickness = Math.min(x, y, z);
    const scale = (weight * fillShare * thickness) / step ** 2;
    const covers = [scale * Math.max(y, z), scale * Math.max(x, z), scale * Math.max(x, y)];
    const startX = Math.floor((boxes[at] - low[0]) / step);
    const startY = Math.floor((boxes[at + 1] - low[1]) / step);
    const startZ = Math.floor((boxes[at + 2] - low[2]) / step);
    const endX = Math.floor((boxes[at + 3] - low[0]) / step);
    const endY = Math.floor((boxes[at + 4] - low[1]) / step);
    const endZ = Math.floor((boxes[at + 5] - low[2]) / step);
    for (let k = startZ; k <= endZ; k++) {
      const shareZ = shareOf(boxes[at + 2] - low[2], boxes[at + 5] - low[2], k * step, step);
      for (let j = startY; j <= endY; j++) {
        const shareY = shareZ * shareOf(boxes[at + 1] - low[1], boxes[at + 4] - low[1], j * step, step);
        for (let i = startX; i <= endX; i++) {
          const share = shareY * shareOf(boxes[at] - low[0], boxes[at + 3] - low[0], i * step, step);
          const cell = i + strides[1] * j + strides[2] * k;
          for (let axis = 0; axis < 3; axis++) layers[axis][cell] += share * covers[axis];
        }
      }
    }
  }

  /** Makes each cell hold what it and those before it have along the axis. */
  sumUp(): void {
    const { sizes, strides, layers } = this;
    for (let axis = 0; axis < 3; axis++) {
      const [sums, stride, size] = [layers[axis], strides[axis], sizes[axis]];
      for (let cell = stride; cell < sums.length; cell++)
        if (Math.floor(cell / stride) % size !== 0) sums[cell] += sums[cell - stride];
    }
  }

  /** How many layers of others there are at least on each of a box's six sides. */
  countLayers(boxes: Float64Array, at: number): number {
    const { cell, step, low, sizes, strides, layers } = this;
    for (let axis = 0; axis < 3; axis++)
      cell[axis] = Math.floor(((boxes[at + axis] + boxes[at + axis + 3]) / 2 - low[axis]) / step);
    const middle = cell[0] + strides[1] * cell[1] + strides[2] * cell[2];
    let least = Infinity;
    for (let axis = 0; axis < 3 && least > 0; axis++) {
      const line = middle - strides[axis] * cell[axis];
      const sums = layers[axis];
      const sumTo = (index: number) => (index < 0 ? 0 : sums[line + strides[axis] * Math.min(index, sizes[axis] - 1)]);
      // Others in the same cells may lie beside the box.
      const first = Math.floor((boxes[at + axis] - low[axis]) / step);
      const last = Math.floor((boxes[at + axis + 3] - low[axis]) / step);
      least = Math.min(least, sumTo(last + crowdReach) - sumTo(last));
      least = Math.min(least, sumTo(first - 1) - sumTo(first - 1 - crowdReach) + (axis === 2 ? layersBelow : 0));
    }
    return least;
  }
}

/** Which part of the stretch from `low` to `high` lies in a cell. */
function shareOf(low: number, high: number, start: number, step: number): number {
  return high > low ? (Math.min(high, start + step) - Math.max(low, start)) / (high - low) : 1;
}
