/** Something with a box in the plane. An end may be infinite. */
export interface BoxXY {
  readonly lowX: number;
  readonly lowY: number;
  readonly highX: number;
  readonly highY: number;
}

/** Below this, all pairs are tried. */
const leafSize = 16;
/** A place where so many boxes meet can't be split any further. */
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
  const pairs: number[] = [];
  const { length: countB } = boxesB;
  const everywhere: BoxXY = {
    lowX: Number.NEGATIVE_INFINITY,
    lowY: Number.NEGATIVE_INFINITY,
    highX: Number.POSITIVE_INFINITY,
    highY: Number.POSITIVE_INFINITY,
  };
  const collect = (listA: Uint32Array, listB: Uint32Array, cell: BoxXY, depth: number): void => {
    if (listA.length === 0 || listB.length === 0) return;
    const split =
      listA.length * listB.length > leafSize * leafSize && depth < deepest && findSplit(listA, listB, depth);
    if (split) {
      const { isX, at } = split;
      const [a0, a1] = divide(boxesA, listA, isX, at);
      const [b0, b1] = divide(boxesB, listB, isX, at);
      // A cut that leaves all boxes on both sides is of no use.
      if (a0.length * b0.length + a1.length * b1.length < 0.9 * listA.length * listB.length) {
        collect(a0, b0, isX ? { ...cell, highX: at } : { ...cell, highY: at }, depth + 1);
        collect(a1, b1, isX ? { ...cell, lowX: at } : { ...cell, lowY: at }, depth + 1);
        return;
      }
    }
    for (const a of listA) {
      const { lowX, lowY, highX, highY } = boxesA[a];
      for (const b of listB) {
        const other = boxesB[b];
        if (other.lowX > highX || other.highX < lowX || other.lowY > highY || other.highY < lowY) continue;
        // Boxes may meet in several cells: the one with the low corner of what they share counts.
        const x = Math.max(lowX, other.lowX);
        const y = Math.max(lowY, other.lowY);
        if (isInCell(x, cell.lowX, cell.highX) && isInCell(y, cell.lowY, cell.highY)) pairs.push(a * countB + b);
      }
    }
  };
  /** The middle of all centers, along x and y in turn. */
  const findSplit = (
    listA: Uint32Array,
    listB: Uint32Array,
    depth: number,
  ): { isX: boolean; at: number } | undefined => {
    const isX = depth % 2 === 0;
    const step = Math.max(1, (listA.length + listB.length) >> 6);
    const centers: number[] = [];
    const add = (boxes: readonly BoxXY[], list: Uint32Array) => {
      for (let i = 0; i < list.length; i += step) {
        const { lowX, lowY, highX, highY } = boxes[list[i]];
        const center = isX ? 0.5 * (lowX + highX) : 0.5 * (lowY + highY);
        if (Number.isFinite(center)) centers.push(center);
      }
    };
    add(boxesA, listA);
    add(boxesB, listB);
    if (centers.length === 0) return undefined;
    centers.sort((a, b) => a - b);
    return { isX, at: centers[centers.length >> 1] };
  };
  collect(
    Uint32Array.from(boxesA, (_, i) => i),
    Uint32Array.from(boxesB, (_, i) => i),
    everywhere,
    0,
  );
  pairs.sort((a, b) => a - b);
  for (const pair of pairs) announce(Math.floor(pair / countB), pair % countB);
}

function isInCell(value: number, low: number, high: number): boolean {
  return value >= low && (value < high || high === Number.POSITIVE_INFINITY);
}

/** What reaches below the cut, and what reaches up to it or above. */
function divide(boxes: readonly BoxXY[], list: Uint32Array, isX: boolean, at: number): [Uint32Array, Uint32Array] {
  const isBelow = (i: number) => (isX ? boxes[i].lowX : boxes[i].lowY) < at;
  const isAbove = (i: number) => (isX ? boxes[i].highX : boxes[i].highY) >= at;
  return [list.filter(isBelow), list.filter(isAbove)];
}
