import type { Range3d } from "#geometry/foundation/Range3d.ts";
import { toDecimalId } from "#native/sqlite/ids.ts";
import { measureExposure } from "./measureExposure.ts";
import { measureSeen } from "./measureSeen.ts";
import { type SizeClasses, sortBoxes, sortByKey } from "./sortBoxes.ts";

/** How many boxes share one around them. */
const blockSize = 64;
/**
 * 6 floats for the box, the id in two numbers, the version, and which part of the box is seen. It is less than `leastSeen` for
 * those that lie deep within a crowd: `leastSeen` times their exposure.
 */
const wordsPerBox = 10;

/** The arrays of an index, which threads can share. */
export interface BoxIndexData extends SizeClasses {
  readonly count: number;
  /** The boxes are relative to it. */
  readonly center: readonly [x: number, y: number, z: number];
  /** `wordsPerBox` for each box: low x, y, z, high x, y, z, lower and upper half of the id, version, seen part. */
  readonly boxes: SharedArrayBuffer;
  /** 6 floats for each block. */
  readonly blocks: SharedArrayBuffer;
  /** Set where `boxes` and `blocks` are read when they are needed, see `TileStore`: a `BoxesState`. */
  readonly boxesState?: Int32Array;
}

/** What is known of boxes that are read when a thread needs them. Lost ones can't be read any more. */
export const BoxesState = { Unread: 0, Reading: 1, Read: 2, Lost: 3 } as const;

/** Boxes that a tile may show. Most tiles show few of those that there are, so the arrays grow with them. */
class FoundBoxes {
  count = 0;
  boxes = new Uint32Array(1024);
  /** The side of a square with the area of each box's largest side. Thin boxes have at least `minSize` if they are as long. */
  sizes = new Float64Array(1024);
  /** The weight of each box, by which part of it is seen. */
  seen = new Float32Array(1024);
  /** How many boxes that others hide each one represents, itself included. */
  hidden = new Float32Array(1024);
  private readonly maxCount: number;

  constructor(maxCount: number) {
    this.maxCount = maxCount;
  }

  add(box: number, size: number, seen: number, hidden: number): void {
    const { count } = this;
    if (count === this.boxes.length) this.grow();
    this.boxes[count] = box;
    this.sizes[count] = size;
    this.seen[count] = seen;
    this.hidden[count] = hidden;
    this.count++;
  }

  private grow(): void {
    const length = Math.min(8 * this.boxes.length, this.maxCount);
    this.boxes = copyInto(new Uint32Array(length), this.boxes);
    this.sizes = copyInto(new Float64Array(length), this.sizes);
    this.seen = copyInto(new Float32Array(length), this.seen);
    this.hidden = copyInto(new Float32Array(length), this.hidden);
  }
}

function copyInto<T extends Uint32Array | Float32Array | Float64Array>(target: T, source: T): T {
  target.set(source);
  return target;
}

/** What a tile shows, as the index knows it. */
export interface BoxSelection {
  /** The ids of the chosen boxes, lower and upper half, in ascending order. */
  readonly ids: Uint32Array;
  /** For each id how many times as large as it is the element is shown, as it represents some like it that are left out. */
  readonly scales: Float32Array;
  /** For each id how many of its size the element represents, itself included, where there are too many to show them all. */
  readonly crowds: Float32Array;
  /** How many represent nothing but themselves. */
  readonly ownCount: number;
  /** The size that all boxes which were left out are smaller than; 0 when none was. */
  readonly leftOutSize: number;
  /** Which part of the large ones is shown, where there are too many. */
  readonly shownShare: number;
  /** Whether some were left out that lie deep within a crowd. */
  readonly hidesSome: boolean;
  /** Bit i + 2j + 4k is set for the children where there are no boxes. */
  readonly emptySubRangeMask: number;
}

/**
 * The boxes of a model's elements, the large ones first: a tile takes what is largest in its range. The size of a box is
 * its longest side. Boxes are 32-bit floats, rounded outwards.
 */
export class BoxIndex {
  readonly data: BoxIndexData;
  private readonly floats: Float32Array;
  private readonly words: Uint32Array;
  private readonly blocks: Float32Array;

  constructor(data: BoxIndexData) {
    this.data = data;
    this.floats = new Float32Array(data.boxes);
    this.words = new Uint32Array(data.boxes);
    this.blocks = new Float32Array(data.blocks);
  }

  /**
   * Sorts boxes into an index.
   * @param boxes low x, y, z, high x, y, z of each
   * @param ids lower and upper half of each, and a number that changes when the element does
   */
  static create(boxes: Float64Array, ids: Uint32Array, center: readonly [number, number, number]): BoxIndex {
    const { order, sorted, ...classes } = sortBoxes(boxes);
    const count = order.length;
    const data: BoxIndexData = {
      count,
      center,
      boxes: new SharedArrayBuffer(4 * wordsPerBox * count),
      blocks: new SharedArrayBuffer(4 * 6 * Math.ceil(count / blockSize)),
      ...classes,
    };
    const index = new BoxIndex(data);
    index.fill(order, sorted, ids);
    return index;
  }

  /**
   * The index after a few elements have changed or were added, in the form of `create`. Their boxes come last in their size
   * class, wherever they are.
   * @returns also by how much the sum of all versions grows
   */
  patch(boxes: Float64Array, ids: Uint32Array): { readonly index: BoxIndex; readonly versionChange: number } {
    const { classStarts, classSizes, center } = this.data;
    const added = BoxIndex.create(boxes, ids, center);
    const changed = new Set(Array.from({ length: added.data.count }, (_, i) => added.idOf(i)));
    let versionChange = 0;
    for (let i = 2; i < ids.length; i += 3) versionChange += ids[i];

    const words = new Uint32Array(wordsPerBox * (this.data.count + added.data.count));
    const starts: number[] = [];
    const sizes = [...new Set([...classSizes, ...added.data.classSizes])].sort((a, b) => b - a);
    let count = 0;
    const take = (source: BoxIndex, box: number) => {
      words.set(source.words.subarray(wordsPerBox * box, wordsPerBox * (box + 1)), wordsPerBox * count);
      count++;
    };
    for (const size of sizes) {
      starts.push(count);
      const old = classSizes.indexOf(size);
      for (let box = classStarts[old] ?? 0; box < (old < 0 ? 0 : classStarts[old + 1]); box++)
        if (changed.has(this.idOf(box))) versionChange -= this.words[wordsPerBox * box + 8];
        else take(this, box);
      const own = added.data.classSizes.indexOf(size);
      if (own >= 0)
        for (let box = added.data.classStarts[own]; box < added.data.classStarts[own + 1]; box++) take(added, box);
    }
    const shared = new SharedArrayBuffer(4 * wordsPerBox * count);
    new Uint32Array(shared).set(words.subarray(0, wordsPerBox * count));
    const index = new BoxIndex({
      count,
      center,
      boxes: shared,
      blocks: new SharedArrayBuffer(4 * 6 * Math.ceil(count / blockSize)),
      classStarts: [...starts, count],
      classSizes: sizes,
    });
    index.fillBlocks();
    return { index, versionChange };
  }

  private fillBlocks(): void {
    const { floats, blocks } = this;
    for (let box = 0; box < this.data.count; box++) {
      const block = 6 * Math.floor(box / blockSize);
      const at = wordsPerBox * box;
      const isFirst = box % blockSize === 0;
      for (let i = 0; i < 3; i++) {
        if (isFirst || floats[at + i] < blocks[block + i]) blocks[block + i] = floats[at + i];
        if (isFirst || floats[at + i + 3] > blocks[block + i + 3]) blocks[block + i + 3] = floats[at + i + 3];
      }
    }
  }

  private fill(order: Uint32Array, sorted: Float64Array, ids: Uint32Array): void {
    const { floats, words } = this;
    const [x, y, z] = this.data.center;
    const seen = measureSeen(sorted);
    const exposure = measureExposure(sorted);
    for (let i = 0; i < order.length; i++) {
      const at = wordsPerBox * i;
      const from = 6 * i;
      floats[at] = roundDown(sorted[from] - x);
      floats[at + 1] = roundDown(sorted[from + 1] - y);
      floats[at + 2] = roundDown(sorted[from + 2] - z);
      floats[at + 3] = -roundDown(x - sorted[from + 3]);
      floats[at + 4] = -roundDown(y - sorted[from + 4]);
      floats[at + 5] = -roundDown(z - sorted[from + 5]);
      const id = 3 * order[i];
      words[at + 6] = ids[id];
      words[at + 7] = ids[id + 1];
      words[at + 8] = ids[id + 2];
      floats[at + 9] = Math.max(seen[i], leastSeen * exposure[i]);
    }
    this.fillBlocks();
  }

  /** Whether more than `count` boxes are larger than a size. May leave out those up to twice as large. */
  hasManyLarge(count: number, minSize: number): boolean {
    const { classStarts, classSizes } = this.data;
    // The boxes of a class are at least half as large as it says.
    const end = classSizes.findIndex((size) => size / 2 < minSize);
    return classStarts[end < 0 ? classSizes.length : end] > count;
  }

  /** How many boxes that meet a range aren't smaller than a size. */
  countLarge(range: Range3d, minSize: number): number {
    const { classStarts, classSizes } = this.data;
    let classCount = 0;
    while (classCount < classSizes.length && classSizes[classCount] > minSize) classCount++;
    let count = 0;
    this.visit(range, 0, classStarts[classCount], (box) => {
      if (this.sizeOf(box) >= minSize) count++;
      return true;
    });
    return count;
  }

  /**
   * Chooses what a tile shows: all boxes that meet its range, unless they are too small or too many. Then some represent
   * others, so that together they cover as much as is seen of all.
   * @param minSize smaller boxes can't be seen alone
   * @param maxCount how many boxes are taken at most
   * @param children the ranges of the tile's children
   * @param hidesSome whether to leave out most of what lies deep within a crowd
   * @param hasStandIns whether small boxes represent others: in drawings, only if there is little else
   */
  select(
    range: Range3d,
    minSize: number,
    maxCount: number,
    children: readonly Range3d[],
    hidesSome = false,
    hasStandIns = children.length === 8,
  ): BoxSelection {
    const leastSize = hasStandIns ? minSize / smallestStandIn : minSize;
    const { found, ...left } = this.findDownTo(range, leastSize, minSize, hidesSome);
    const { boxes, sizes, seen, hidden } = found;
    const { wholeSize, crowdSize } = findCrowd(found, minSize, maxCount);
    const chosen: number[] = [];
    const scales: number[] = [];
    const crowds: number[] = [];
    let ownCount = 0;
    let wantedCount = 0;
    let thinnedSize = 0;
    let { hasSmaller } = left;
    let share = 0.5;
    for (let i = 0; i < found.count; i++) {
      const isOwn = sizes[i] >= minSize;
      let growth = 1;
      if (isOwn) wantedCount++;
      if (sizes[i] < wholeSize) {
        if (isOwn) thinnedSize = Math.max(thinnedSize, this.sizeOf(boxes[i]));
        else hasSmaller = true;
        // The larger and the better seen a box is, the more often one like it is taken.
        growth = crowdSize / sizes[i];
        share += Math.min(seen[i] / growth ** 2, 1);
        if (share < 1) continue;
        share -= 1;
      }
      chosen.push(boxes[i]);
      scales.push(isOwn ? 1 : growth);
      crowds.push(isOwn ? growth ** 2 * hidden[i] : 1);
      if (isOwn) ownCount++;
    }
    // The larger those are that represent others, the sooner one sees that there are fewer.
    const leftOutSize = hasSmaller ? minSize * (crowdSize / minSize) ** 1.5 : 0;
    return {
      ...this.toIds(chosen, scales, crowds),
      ownCount,
      leftOutSize: Math.max(leftOutSize, thinnedSize),
      shownShare: thinnedSize > 0 ? ownCount / wantedCount : 1,
      hidesSome: left.hidesSome,
      emptySubRangeMask: this.findEmpty(range, children),
    };
  }

  /** The boxes that meet a range and aren't smaller than `leastSize`: the largest class first, neighbours after each other. */
  private findDownTo(
    range: Range3d,
    leastSize: number,
    minSize: number,
    hidesSome: boolean,
  ): { readonly found: FoundBoxes; readonly hasSmaller: boolean; readonly hidesSome: boolean } {
    const { floats } = this;
    const { classStarts, classSizes } = this.data;
    let classCount = 0;
    while (classCount < classSizes.length && classSizes[classCount] > leastSize) classCount++;
    const end = classStarts[classCount];
    const found = new FoundBoxes(end);
    let hasSmaller = false;
    let hiddenCount = 0;
    let share = 0.5;
    this.visit(range, 0, end, (box) => {
      const at = wordsPerBox * box;
      let standsFor = 1;
      if (hidesSome && floats[at + 9] < leastSeen) {
        const exposure = floats[at + 9] / leastSeen;
        share += exposure;
        if (share < 1) {
          hiddenCount++;
          return true;
        }
        share -= 1;
        standsFor = Math.min(1 / exposure, maxHiddenCrowd);
      }
      const x = floats[at + 3] - floats[at];
      const y = floats[at + 4] - floats[at + 1];
      const z = floats[at + 5] - floats[at + 2];
      const size = Math.max(x, y, z);
      if (size < leastSize) {
        hasSmaller = true;
        return true;
      }
      // Long ones would become far too long if they represented as many as they cover.
      const side = Math.max(Math.sqrt(Math.max(x * y, y * z, z * x)), size < minSize ? size / maxStretch : minSize);
      found.add(box, side, overlap * Math.max(floats[at + 9], leastSeen), standsFor);
      return true;
    });
    return {
      found,
      hasSmaller: hasSmaller || this.hasAny(range, end),
      hidesSome: hiddenCount > 0,
    };
  }

  /**
   * The boxes, old and new ones, of all elements that another state of the model doesn't have like this: low x, y, z, high
   * x, y, z each, in the tree's coordinates. `undefined` when there are more than `maxCount`.
   */
  findChanges(other: BoxIndex, maxCount: number): Float64Array | undefined {
    const changes: number[] = [];
    const places = new Map<number, number>();
    for (let box = 0; box < other.data.count; box++) places.set(other.idOf(box), box);
    for (let box = 0; box < this.data.count; box++) {
      const id = this.idOf(box);
      const place = places.get(id);
      places.delete(id);
      if (place !== undefined && this.isSame(box, other, place)) continue;
      this.addBox(box, changes);
      if (place !== undefined) other.addBox(place, changes);
      if (changes.length > 6 * maxCount) return undefined;
    }
    if (changes.length / 6 + places.size > maxCount) return undefined;
    for (const place of places.values()) other.addBox(place, changes);
    return Float64Array.from(changes);
  }

  /** The ids of some of the elements with the largest boxes, in decimal. */
  findLargest(maxCount: number): string[] {
    return Array.from({ length: Math.min(maxCount, this.data.count) }, (_, box) => {
      const at = wordsPerBox * box;
      return toDecimalId(this.words[at + 6], this.words[at + 7]);
    });
  }

  /**
   * Low x, y, z, high x, y, z of each box.
   * @param omitted ids, in the form of two numbers in one
   * @param added further boxes, which come last
   */
  getBoxes(omitted: ReadonlySet<number> = new Set(), added: readonly number[] = []): Float64Array {
    const { floats } = this;
    const { count, center } = this.data;
    const [x, y, z] = center;
    const boxes = new Float64Array(6 * count + added.length);
    let at = 0;
    for (let box = 0, from = 0; box < count; box++, from += wordsPerBox) {
      if (omitted.size > 0 && omitted.has(this.idOf(box))) continue;
      boxes[at] = floats[from] + x;
      boxes[at + 1] = floats[from + 1] + y;
      boxes[at + 2] = floats[from + 2] + z;
      boxes[at + 3] = floats[from + 3] + x;
      boxes[at + 4] = floats[from + 4] + y;
      boxes[at + 5] = floats[from + 5] + z;
      at += 6;
    }
    boxes.set(added, at);
    return boxes.subarray(0, at + added.length);
  }

  /** For each box of `getBoxes`, see `measureExposure`. */
  getExposures(omitted: ReadonlySet<number> = new Set()): Float32Array {
    const { count } = this.data;
    const exposures = new Float32Array(count);
    let at = 0;
    for (let box = 0; box < count; box++)
      if (omitted.size === 0 || !omitted.has(this.idOf(box)))
        exposures[at++] = Math.min(this.floats[wordsPerBox * box + 9] / leastSeen, 1);
    return exposures.subarray(0, at);
  }

  private idOf(box: number): number {
    // The versions of the highest copies of a model lose bits: what changes there may be taken for another change.
    return this.words[wordsPerBox * box + 7] * 2 ** 32 + this.words[wordsPerBox * box + 6];
  }

  private isSame(box: number, other: BoxIndex, place: number): boolean {
    const [start, end] = [wordsPerBox * box, wordsPerBox * place];
    // All but the last word: whether others hide it doesn't change its tiles.
    for (let i = 0; i < wordsPerBox - 1; i++) if (this.words[start + i] !== other.words[end + i]) return false;
    return true;
  }

  private addBox(box: number, changes: number[]): void {
    const { center } = this.data;
    for (let i = 0; i < 6; i++) changes.push(this.floats[wordsPerBox * box + i] + center[i % 3]);
  }

  private sizeOf(box: number): number {
    const { floats } = this;
    const at = wordsPerBox * box;
    return Math.max(floats[at + 3] - floats[at], floats[at + 4] - floats[at + 1], floats[at + 5] - floats[at + 2]);
  }

  private hasAny(range: Range3d, start: number): boolean {
    let isFound = false;
    this.visit(range, start, this.data.count, () => {
      isFound = true;
      return false;
    });
    return isFound;
  }

  /** Calls back for each box that meets the range, until the callback returns false. */
  private visit(range: Range3d, start: number, end: number, callback: (box: number) => boolean): void {
    const { floats, blocks } = this;
    const [x, y, z] = this.data.center;
    const { low, high } = range;
    const [lowX, lowY, lowZ, highX, highY, highZ] = [
      low.x - x,
      low.y - y,
      low.z - z,
      high.x - x,
      high.y - y,
      high.z - z,
    ];
    const meets = (values: Float32Array, at: number) =>
      values[at] <= highX &&
      values[at + 3] >= lowX &&
      values[at + 1] <= highY &&
      values[at + 4] >= lowY &&
      values[at + 2] <= highZ &&
      values[at + 5] >= lowZ;
    for (let first = start; first < end; ) {
      const block = Math.floor(first / blockSize);
      const last = Math.min(end, (block + 1) * blockSize);
      if (meets(blocks, 6 * block))
        for (let box = first; box < last; box++) if (meets(floats, wordsPerBox * box) && !callback(box)) return;
      first = last;
    }
  }

  private findEmpty(range: Range3d, children: readonly Range3d[]): number {
    let mask = 0;
    const is2d = children.length === 4;
    for (const [index, child] of children.entries()) {
      const bit = is2d ? (index >> 1) | ((index & 1) << 1) : (index >> 2) | (index & 2) | ((index & 1) << 2);
      if (!this.hasAny(child, 0)) mask |= 1 << bit;
    }
    return range.isNull ? 0xff : mask;
  }

  private toIds(
    boxes: readonly number[],
    scales: readonly number[],
    crowds: readonly (number | undefined)[],
  ): Pick<BoxSelection, "ids" | "scales" | "crowds"> {
    const ids = new Uint32Array(2 * boxes.length);
    const scaleOfId = new Float32Array(boxes.length);
    const crowdOfId = new Float32Array(boxes.length);
    const lowerHalves = new Uint32Array(boxes.length);
    const upperHalves = new Uint32Array(boxes.length);
    const order = new Uint32Array(boxes.length);
    for (let i = 0; i < boxes.length; i++) {
      const at = wordsPerBox * boxes[i];
      order[i] = i;
      lowerHalves[i] = this.words[at + 6];
      upperHalves[i] = this.words[at + 7];
    }
    sortByKey(order, lowerHalves);
    sortByKey(order, upperHalves);
    for (let i = 0; i < order.length; i++) {
      const at = wordsPerBox * boxes[order[i]];
      ids[2 * i] = this.words[at + 6];
      ids[2 * i + 1] = this.words[at + 7];
      scaleOfId[i] = scales[order[i]];
      crowdOfId[i] = crowds[order[i]] ?? 1;
    }
    return { ids, scales: scaleOfId, crowds: crowdOfId };
  }
}

/** Boxes that are smaller than the least size by more than this represent nothing. */
const smallestStandIn = 16;
/** How many times longer than others those get that represent long thin ones. */
export const maxStretch = 1.5;
/** Boxes that represent others lie partly above each other: so many times more are needed to cover as much. */
const overlap = 1.2;
/** What is hidden counts this much at least: one may see through what hides it, or hide that. */
const leastSeen = 0.25;
/**
 * For how many others a box stands that lies deep within a crowd. Those that are seen through its gaps still close it; more
 * would reach out of it.
 */
const maxHiddenCrowd = 4;
/** Where a tile hasn't room for all boxes, those that are shown by themselves take at most this share of it. */
const maxWholeShare = 1 / 3;
/** How exactly sizes are told apart to find out how many boxes fit: steps to twice the size. */
const sizeSteps = 16;

/**
 * Finds out who represents others, so that no more than `maxCount` are shown: boxes smaller than `wholeSize`. Of those so
 * few are shown, each as large as `crowdSize`, that together they cover as much as is seen of all.
 */
function findCrowd(
  { sizes, seen, count: foundCount }: FoundBoxes,
  minSize: number,
  maxCount: number,
): { wholeSize: number; crowdSize: number } {
  let count = 0;
  let area = 0;
  for (let i = 0; i < foundCount; i++)
    if (sizes[i] < minSize) area += seen[i] * sizes[i] ** 2;
    else count++;
  let wholeSize = minSize;
  if (count + area / minSize ** 2 > maxCount) {
    // Indexed by the number of steps between a box and the least size.
    const counts: number[] = [];
    const areas: number[] = [];
    for (let i = 0; i < foundCount; i++) {
      if (sizes[i] < minSize) continue;
      const step = Math.floor(sizeSteps * Math.log2(sizes[i] / minSize));
      counts[step] = (counts[step] ?? 0) + 1;
      areas[step] = (areas[step] ?? 0) + seen[i] * sizes[i] ** 2;
    }
    // The smallest first, until the others fit.
    const hasRoom = () => count + area / wholeSize ** 2 <= maxCount;
    for (let step = 0; count > maxWholeShare * maxCount && !hasRoom(); step++) {
      count -= counts[step] ?? 0;
      area += areas[step] ?? 0;
      wholeSize = minSize * 2 ** ((step + 1) / sizeSteps);
    }
  }
  return { wholeSize, crowdSize: Math.max(wholeSize, Math.sqrt(area / Math.max(maxCount - count, 1))) };
}

/** The largest 32-bit float that isn't above the value, or the one before. */
function roundDown(value: number): number {
  const rounded = Math.fround(value);
  return rounded <= value ? rounded : Math.fround(value - Math.abs(value) * 1.2e-7 - 1e-38);
}
