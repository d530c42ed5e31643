import { Range3d } from "#geometry/foundation/Range3d.ts";
import { measurePoints } from "#native/tiles/shapes/measurePoints.ts";

/** Tiles count smaller elements as this large, in metres: of many small things, else nothing would be seen from far away. */
export interface LeastSizes {
  /** The least size of elements without any size of their own, which are seen as far as lines are. */
  readonly points: number;
  /** 0 for models that have enough larger elements. */
  readonly others: number;
}

/** In the first tile of a model, something is seen of this many elements, or of this share of those that there are. */
const minSeen = 2000;
const minSeenShare = 0.2;
/** How many elements a small one represents is about the square of its size; this part of them is seen. */
const seenPart = 0.3;

/** Where larger elements, such as a ground, cover this share of a model, it is seen as it is. */
const minCoveredShare = 0.25;
/** Boxes that take less of it count as covered without a look at what they hold. */
const minCheckedShare = 0.05;

/**
 * @param boxes low x, y, z, high x, y, z of each element
 * @param minSize smaller ones can't be seen alone in the first tile
 * @param hasSurfaces tells of an element by its number: a line around a site covers nothing. Absent for drawings, which have no ground
 */
export function findLeastSizes(
  boxes: Float64Array,
  minSize: number,
  hasSurfaces?: (element: number) => boolean,
): LeastSizes {
  const count = boxes.length / 6;
  const wanted = Math.min(minSeen, minSeenShare * count);
  let seen = 0;
  for (let at = 0; at < boxes.length && seen < wanted; at += 6) {
    seen += Math.min((seenPart * measureFace(boxes, at)) / minSize ** 2, 1);
  }
  // A power of two stays the same while the model changes a little.
  const size = 2 ** Math.round(Math.log2(minSize * Math.sqrt(wanted / (seenPart * Math.max(count, 1)))));
  const isSparse = seen < wanted && !(hasSurfaces && isCovered(boxes, minSize, hasSurfaces));
  return { points: size, others: isSparse ? size : 0 };
}

/** Whether elements that aren't smaller than `minSize` cover much of what all of them take, seen from its broadest side. */
function isCovered(boxes: Float64Array, minSize: number, hasSurfaces: (element: number) => boolean): boolean {
  const all = measureFace(Range3d.toFloat64Array(measurePoints(boxes)), 0);
  let covered = 0;
  for (let at = 0; at < boxes.length && covered < minCoveredShare * all; at += 6) {
    if (measureBox(boxes, at) < minSize) continue;
    const face = measureFace(boxes, at);
    if (face < minCheckedShare * all || hasSurfaces(at / 6)) covered += face;
  }
  return covered >= minCoveredShare * all;
}

/** Returns the boxes with those enlarged about their middles that are too small. */
export function enlargeBoxes(boxes: Float64Array, { points, others }: LeastSizes): Float64Array {
  let enlarged = boxes;
  for (let at = 0; at < boxes.length; at += 6) {
    const size = measureBox(boxes, at);
    if (size > 0 ? size >= others : points === 0) continue;
    // Other threads may read the given ones.
    if (enlarged === boxes) enlarged = boxes.slice();
    for (let axis = at; axis < at + 3; axis++) {
      const middle = (boxes[axis] + boxes[axis + 3]) / 2;
      const half = size > 0 ? ((boxes[axis + 3] - boxes[axis]) * others) / size / 2 : points / 2;
      enlarged[axis] = middle - half;
      enlarged[axis + 3] = middle + half;
    }
  }
  return enlarged;
}

/** Its longest side. */
function measureBox(boxes: Float64Array, at: number): number {
  return Math.max(boxes[at + 3] - boxes[at], boxes[at + 4] - boxes[at + 1], boxes[at + 5] - boxes[at + 2]);
}

/** The area of its largest side. */
function measureFace(boxes: Float64Array, at: number): number {
  const x = boxes[at + 3] - boxes[at];
  const y = boxes[at + 4] - boxes[at + 1];
  const z = boxes[at + 5] - boxes[at + 2];
  return Math.max(x * y, y * z, z * x);
}
