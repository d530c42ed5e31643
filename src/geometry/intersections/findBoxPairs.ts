/** Something with a box in the plane. An end may be infinite. */
export interface BoxXY {
  readonly lowX: number;
  readonly lowY: number;
  readonly highX: number;
  readonly highY: number;
}

/** With fewer pairs than this, all are tried. */
const fewPairs = 100;
/** A place where this many boxes meet can't be split any further. */
const deepest = 40;

/**
 * Calls `announce` once for each pair of overlapping boxes, one from each list. The order is by the place in the first
 * list, then by that in the second.
 */
export function findBoxPairs(
  boxesA: readonly BoxXY[],
  boxesB: readonly BoxXY[],
  announce: (a: number, b: number) => void,
): void {
  const { length: countB } = boxesB;
  const search = new BoxPairSearch(packBoxes(boxesA), packBoxes(boxesB));
  const everywhere = Float64Array.of(
    Number.NEGATIVE_INFINITY,
    Number.NEGATIVE_INFINITY,
    Number.POSITIVE_INFINITY,
    Number.POSITIVE_INFINITY,
  );
  search.collect(
    Uint32Array.from(boxesA, (_, i) => i),
    Uint32Array.from(boxesB, (_, i) => i),
    everywhere,
    0,
  );
  const pairs = Float64Array.from(search.pairs).sort();
  for (const pair of pairs) announce(Math.floor(pair / countB), pair % countB);
}

/** Low x and y, then the high ones. */
function packBoxes(boxes: readonly BoxXY[]): Float64Array {
  const packed = new Float64Array(4 * boxes.length);
  for (let i = 0; i < boxes.length; i++) {
    const { lowX, lowY, highX, highY } = boxes[i];
    packed[4 * i] = lowX;
    packed[4 * i + 1] = lowY;
    packed[4 * i + 2] = highX;
    packed[4 * i + 3] = highY;
  }
  return packed;
}

/** Cuts the plane into cells until each has few boxes. */
class BoxPairSearch {
  /** The place in the first list, times the length of the second one, plus the place in that. */
  readonly pairs: number[] = [];
  private readonly boxesA: Float64Array;
  private readonly boxesB: Float64Array;

  constructor(boxesA: Float64Array, boxesB: Float64Array) {
    this.boxesA = boxesA;
    this.boxesB = boxesB;
  }

  /** @param cell a box that holds its low ends, but not its high ones */
  collect(listA: Uint32Array, listB: Uint32Array, cell: Float64Array, depth: number): void {
    if (listA.length * listB.length > fewPairs && depth < deepest) {
      const axis = depth % 2;
      const at = findMiddle(this.boxesA, listA, this.boxesB, listB, axis);
      const [a0, a1] = divide(this.boxesA, listA, axis, at);
      const [b0, b1] = divide(this.boxesB, listB, axis, at);
      // A cut that leaves most boxes on both sides is of no use.
      if (a0.length * b0.length + a1.length * b1.length < 0.9 * listA.length * listB.length) {
        const below = cell.slice();
        const above = cell.slice();
        below[axis + 2] = at;
        above[axis] = at;
        this.collect(a0, b0, below, depth + 1);
        this.collect(a1, b1, above, depth + 1);
        return;
      }
    }
    this.tryAll(listA, listB, cell);
  }

  private tryAll(listA: Uint32Array, listB: Uint32Array, cell: Float64Array): void {
    const { boxesA, boxesB, pairs } = this;
    const countB = boxesB.length / 4;
    for (let i = 0; i < listA.length; i++) {
      const a = 4 * listA[i];
      const lowX = boxesA[a];
      const lowY = boxesA[a + 1];
      const highX = boxesA[a + 2];
      const highY = boxesA[a + 3];
      for (let k = 0; k < listB.length; k++) {
        const b = 4 * listB[k];
        if (boxesB[b] > highX || boxesB[b + 2] < lowX || boxesB[b + 1] > highY || boxesB[b + 3] < lowY) continue;
        // Boxes may meet in several cells: the one with the low corner of what they share counts.
        const x = Math.max(lowX, boxesB[b]);
        const y = Math.max(lowY, boxesB[b + 1]);
        if (x >= cell[0] && y >= cell[1] && isBelow(x, cell[2]) && isBelow(y, cell[3])) {
          pairs.push(listA[i] * countB + listB[k]);
        }
      }
    }
  }
}

function isBelow(value: number, end: number): boolean {
  return value < end || end === Number.POSITIVE_INFINITY;
}

/** The median of some centers; not a number when all are infinite. */
function findMiddle(
  boxesA: Float64Array,
  listA: Uint32Array,
  boxesB: Float64Array,
  listB: Uint32Array,
  axis: number,
): number {
  const centers: number[] = [];
  const step = Math.max(1, (listA.length + listB.length) >> 5);
  const add = (boxes: Float64Array, list: Uint32Array) => {
    for (let i = 0; i < list.length; i += step) {
      const center = 0.5 * (boxes[4 * list[i] + axis] + boxes[4 * list[i] + axis + 2]);
      if (Number.isFinite(center)) centers.push(center);
    }
  };
  add(boxesA, listA);
  add(boxesB, listB);
  centers.sort((a, b) => a - b);
  return centers.length > 0 ? centers[centers.length >> 1] : Number.NaN;
}

/** What reaches below the cut, and what reaches up to it or above. */
function divide(boxes: Float64Array, list: Uint32Array, axis: number, at: number): [Uint32Array, Uint32Array] {
  const below = new Uint32Array(list.length);
  const above = new Uint32Array(list.length);
  let countBelow = 0;
  let countAbove = 0;
  for (let i = 0; i < list.length; i++) {
    const box = 4 * list[i] + axis;
    // All boxes are on both sides of a cut that is not a number.
    if (!(boxes[box] >= at)) below[countBelow++] = list[i];
    if (!(boxes[box + 2] < at)) above[countAbove++] = list[i];
  }
  return [below.subarray(0, countBelow), above.subarray(0, countAbove)];
}
