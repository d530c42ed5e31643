import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { LowAndHighXYZ, XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { orderBySpace } from "./orderBySpace.ts";

/** How many boxes a node holds. */
const nodeSize = 16;

/**
 * Finds among many boxes those that overlap another one or are closest to a point. The boxes never change. They are named by
 * their place in the list that they came in.
 */
export class RangeTree {
  /** The number of boxes. */
  readonly count: number;
  /** Six numbers a box, low end first: those of the list, and then around each 16 boxes one, level by level. */
  private readonly boxes: Float64Array;
  /** The places in the list. */
  private readonly indices: Uint32Array;
  /** Where the boxes of each level begin. */
  private readonly levelStarts: readonly number[];

  private constructor(boxes: Float64Array, indices: Uint32Array, levelStarts: readonly number[]) {
    this.count = indices.length;
    this.boxes = boxes;
    this.indices = indices;
    this.levelStarts = levelStarts;
  }

  static create(ranges: readonly LowAndHighXYZ[]): RangeTree {
    const packed = new Float64Array(6 * ranges.length);
    ranges.forEach(({ low, high }, i) => {
      packed.set([low.x, low.y, low.z, high.x, high.y, high.z], 6 * i);
    });
    return RangeTree.createPacked(packed);
  }

  /** @param ranges six numbers a box: low x, y and z, then the high ones */
  static createPacked(ranges: Float64Array): RangeTree {
    const count = ranges.length / 6;
    const levelStarts = [0];
    let total = count;
    for (let size = count; size > 1; total += size) {
      levelStarts.push(total);
      size = Math.ceil(size / nodeSize);
    }
    const boxes = new Float64Array(6 * total);
    const indices = orderBySpace(ranges, nodeSize);
    for (let i = 0; i < count; i++) {
      const from = 6 * indices[i];
      for (let k = 0; k < 6; k++) boxes[6 * i + k] = ranges[from + k];
    }
    for (let level = 1; level < levelStarts.length; level++) {
      const end = levelStarts[level];
      let to = 6 * end;
      for (let child = levelStarts[level - 1]; child < end; child += nodeSize, to += 6) {
        for (let k = 0; k < 3; k++) {
          let low = Number.POSITIVE_INFINITY;
          let high = Number.NEGATIVE_INFINITY;
          for (let i = child; i < child + nodeSize && i < end; i++) {
            low = Math.min(low, boxes[6 * i + k]);
            high = Math.max(high, boxes[6 * i + 3 + k]);
          }
          boxes[to + k] = low;
          boxes[to + 3 + k] = high;
        }
      }
    }
    return new RangeTree(boxes, indices, levelStarts);
  }

  /** The range of all boxes. */
  getRange(result?: Range3d): Range3d {
    const range = Range3d.createNull(result);
    if (this.count === 0) return range;
    const [x0, y0, z0, x1, y1, z1] = this.boxes.subarray(-6);
    range.extendXYZ(x0, y0, z0);
    range.extendXYZ(x1, y1, z1);
    return range;
  }

  /** Appends the boxes that overlap or touch a range to the result, in no particular order. */
  findOverlapping({ low, high }: LowAndHighXYZ, result: number[] = []): number[] {
    if (this.count === 0) return result;
    const { boxes, indices, levelStarts } = this;
    const { x: lowX, y: lowY, z: lowZ } = low;
    const { x: highX, y: highY, z: highZ } = high;
    // Nodes to visit: the place of their first child, and the level of the children
    const stack = [levelStarts[levelStarts.length - 1], levelStarts.length - 1];
    while (stack.length > 0) {
      const level = stack.pop() ?? 0;
      const first = stack.pop() ?? 0;
      const levelStart = levelStarts[level];
      const levelEnd = level + 1 < levelStarts.length ? levelStarts[level + 1] : boxes.length / 6;
      const end = Math.min(first + nodeSize, levelEnd);
      for (let i = first, k = 6 * first; i < end; i++, k += 6) {
        if (highX < boxes[k] || highY < boxes[k + 1] || lowX > boxes[k + 3] || lowY > boxes[k + 4]) continue;
        if (highZ < boxes[k + 2] || lowZ > boxes[k + 5]) continue;
        if (level === 0) result.push(indices[i]);
        else stack.push(levelStarts[level - 1] + (i - levelStart) * nodeSize, level - 1);
      }
    }
    return result;
  }

  /**
   * The boxes closest to a point, the closest first. A box around the point is at distance 0.
   * @param maxDistance leave out boxes that are farther away
   */
  findNearest(point: XYAndZ, maxCount: number = 1, maxDistance: number = Number.POSITIVE_INFINITY): number[] {
    const result: number[] = [];
    if (this.count === 0 || maxCount < 1) return result;
    const { boxes, indices, levelStarts } = this;
    const { x, y, z } = point;
    const queue = new DistanceQueue();
    const limit = maxDistance * maxDistance;
    let level = levelStarts.length - 1;
    let first = levelStarts[level];
    for (;;) {
      const levelEnd = level + 1 < levelStarts.length ? levelStarts[level + 1] : boxes.length / 6;
      const end = Math.min(first + nodeSize, levelEnd);
      for (let i = first, k = 6 * first; i < end; i++, k += 6) {
        const dx = x < boxes[k] ? boxes[k] - x : x > boxes[k + 3] ? x - boxes[k + 3] : 0;
        const dy = y < boxes[k + 1] ? boxes[k + 1] - y : y > boxes[k + 4] ? y - boxes[k + 4] : 0;
        const dz = z < boxes[k + 2] ? boxes[k + 2] - z : z > boxes[k + 5] ? z - boxes[k + 5] : 0;
        const distance = dx * dx + dy * dy + dz * dz;
        if (distance <= limit) queue.push(i, distance);
      }
      let next = queue.pop();
      while (next >= 0 && next < this.count) {
        result.push(indices[next]);
        if (result.length === maxCount) return result;
        next = queue.pop();
      }
      if (next < 0) return result;
      level = 1;
      while (level + 1 < levelStarts.length && next >= levelStarts[level + 1]) level++;
      first = levelStarts[level - 1] + (next - levelStarts[level]) * nodeSize;
      level--;
    }
  }
}

/** Gives back the entry with the smallest distance first: a binary heap. */
class DistanceQueue {
  private readonly entries: number[] = [];
  private readonly distances: number[] = [];

  push(entry: number, distance: number): void {
    const { entries, distances } = this;
    let at = entries.length;
    while (at > 0) {
      const parent = (at - 1) >> 1;
      if (distances[parent] <= distance) break;
      entries[at] = entries[parent];
      distances[at] = distances[parent];
      at = parent;
    }
    entries[at] = entry;
    distances[at] = distance;
  }

  /** -1 when the queue is empty. */
  pop(): number {
    const { entries, distances } = this;
    const entry = entries.pop();
    const distance = distances.pop();
    if (entry === undefined || distance === undefined) return -1;
    const count = entries.length;
    if (count === 0) return entry;
    const top = entries[0];
    let at = 0;
    for (let child = 1; child < count; child = 2 * at + 1) {
      if (child + 1 < count && distances[child + 1] < distances[child]) child++;
      if (distances[child] >= distance) break;
      entries[at] = entries[child];
      distances[at] = distances[child];
      at = child;
    }
    entries[at] = entry;
    distances[at] = distance;
    return top;
  }
}
