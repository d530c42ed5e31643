/** Boxes of about the same size follow each other in sorted ones. */
export interface SizeClasses {
  /** For each size class the index of its first box: from the largest size to the smallest, then the count. */
  readonly classStarts: readonly number[];
  /** For each size class the size that all its boxes are smaller than. */
  readonly classSizes: readonly number[];
}

export interface SortedBoxes extends SizeClasses {
  /** The index that each box had before. */
  readonly order: Uint32Array;
  readonly sorted: Float64Array;
}

/**
 * Sorts boxes by their size classes, those of the largest size first. Within a class neighbours follow each other: what is
 * measured around them stays in the processor's cache.
 * @param boxes low x, y, z, high x, y, z of each
 */
export function sortBoxes(boxes: Float64Array): SortedBoxes {
  const count = boxes.length / 6;
  const classes = new Uint8Array(count);
  const order = new Uint32Array(count);
  const keys = new Uint32Array(count);
  const [[originX, originY, originZ], scale] = findSortingGrid(boxes);
  for (let i = 0, at = 0; i < count; i++, at += 6) {
    const lowX = boxes[at];
    const lowY = boxes[at + 1];
    const lowZ = boxes[at + 2];
    const highX = boxes[at + 3];
    const highY = boxes[at + 4];
    const highZ = boxes[at + 5];
    const sizeClass = classOf(Math.max(highX - lowX, highY - lowY, highZ - lowZ));
    classes[i] = sizeClass;
    order[i] = i;
    const x = spreadBits((((lowX + highX) / 2 - originX) * scale) | 0);
    const y = spreadBits((((lowY + highY) / 2 - originY) * scale) | 0);
    const z = spreadBits((((lowZ + highZ) / 2 - originZ) * scale) | 0);
    // Classes run from large to small; 24 bits hold the place.
    keys[i] = ((largestClass - sizeClass) << 24) | x | (y << 1) | (z << 2);
  }
  sortByKey(order, keys);
  return { order, sorted: takeInOrder(boxes, order), ...findClasses(order, classes) };
}

/**
 * Returns the boxes in an order. Their sides have no loop of their own: the engine may compile such a short loop by itself, and
 * then leaves the compiled code again for each box.
 */
function takeInOrder(boxes: Float64Array, order: Uint32Array): Float64Array {
  const sorted = new Float64Array(boxes.length);
  for (let i = 0, to = 0; i < order.length; i++, to += 6) {
    const from = 6 * order[i];
    sorted[to] = boxes[from];
    sorted[to + 1] = boxes[from + 1];
    sorted[to + 2] = boxes[from + 2];
    sorted[to + 3] = boxes[from + 3];
    sorted[to + 4] = boxes[from + 4];
    sorted[to + 5] = boxes[from + 5];
  }
  return sorted;
}

/** Sizes from 2^-20 to 2^43 metres have classes of their own. */
const largestClass = 63;

function classOf(size: number): number {
  return size > 0 ? Math.min(Math.max(Math.floor(Math.log2(size)) + 20, 0), largestClass) : 0;
}

function findClasses(order: Uint32Array, classes: Uint8Array): SizeClasses {
  const classStarts: number[] = [];
  const classSizes: number[] = [];
  for (let i = 0; i < order.length; i++) {
    const sizeClass = classes[order[i]];
    if (i > 0 && sizeClass === classes[order[i - 1]]) continue;
    classStarts.push(i);
    classSizes.push(2 ** (sizeClass - 19));
  }
  classStarts.push(order.length);
  return { classStarts, classSizes };
}

/** What takes the middles of boxes to whole numbers of 8 bits. */
function findSortingGrid(boxes: Float64Array): [low: [number, number, number], scale: number] {
  const low: [number, number, number] = [0, 0, 0];
  let size = 0;
  for (let axis = 0; axis < 3; axis++) {
    let least = Number.POSITIVE_INFINITY;
    let most = Number.NEGATIVE_INFINITY;
    for (let i = axis; i < boxes.length; i += 6) {
      if (boxes[i] < least) least = boxes[i];
      if (boxes[i + 3] > most) most = boxes[i + 3];
    }
    low[axis] = least;
    size = Math.max(size, most - least);
  }
  return [low, size > 0 ? 255 / size : 0];
}

/** Puts two zeros between the eight lowest bits. */
function spreadBits(value: number): number {
  let bits = value & 0xff;
  bits = (bits | (bits << 8)) & 0x300f00f;
  bits = (bits | (bits << 4)) & 0x30c30c3;
  return (bits | (bits << 2)) & 0x9249249;
}

/** How many bits a digit has by which keys are sorted. */
const digitBits = 11;
const digitMask = 2 ** digitBits - 1;

/**
 * Sorts indices by the keys that they have, digit by digit: that takes a fraction of the time that comparing does. Those with
 * the same key keep their order.
 */
export function sortByKey(order: Uint32Array, keys: Uint32Array): void {
  let usedBits = 0;
  for (let i = 0; i < keys.length; i++) usedBits |= keys[i];
  const next = new Uint32Array(digitMask + 2);
  let from: Uint32Array = order;
  let to: Uint32Array = new Uint32Array(order.length);
  for (let shift = 0; shift < 32 && usedBits >>> shift !== 0; shift += digitBits) {
    next.fill(0);
    for (let i = 0; i < keys.length; i++) next[((keys[i] >>> shift) & digitMask) + 1]++;
    for (let digit = 0; digit < digitMask; digit++) next[digit + 1] += next[digit];
    for (let i = 0; i < from.length; i++) {
      const index = from[i];
      to[next[(keys[index] >>> shift) & digitMask]++] = index;
    }
    [from, to] = [to, from];
  }
  if (from !== order) order.set(from);
}
