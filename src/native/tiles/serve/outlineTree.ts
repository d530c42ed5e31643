import { bisectTileRange2d, bisectTileRange3d } from "#common/tile/childTiles.ts";
import { minElementPixels, minHidingCrowd } from "#common/tile/crowdedTiles.ts";
import { OutlineKind, TreeOutlineWriter } from "#common/tile/TreeOutline.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { computePixelSize } from "#native/tiles/build/TileContents.ts";

/** More tiles aren't worth their bytes: views that come so near ask for the others step by step. */
const maxNodes = 10_000;
/** Tiles with fewer elements aren't divided. */
const fewElements = 200;
/** With fewer elements, it hardly matters for a tile whether all can be seen. */
const manyElements = 2000;
/** How often each box is looked at, on average. With more, most elements lie in one place. */
const maxLooks = 24;

interface FoundBoxes {
  readonly range: Range3d;
  /** The indices of the boxes that meet it. */
  readonly found: Uint32Array;
}

/** A tile whose boxes are still to be looked through. */
interface OpenNode extends FoundBoxes {
  readonly node: number;
}

/**
 * Finds out where the tiles of a tree show something: the bytes of a `TreeOutline`.
 * @param boxes low x, y, z, high x, y, z: those of elements, then those of the pieces of large meshes
 * @param exposures of the elements, see `measureExposure`
 */
export function outlineTree(
  boxes: Float64Array,
  exposures: Float32Array,
  root: Range3d,
  is2d: boolean,
): Uint8Array<ArrayBuffer> {
  const elementCount = exposures.length;
  const writer = new TreeOutlineWriter();
  const all = findWithin(boxes, root);
  let looks = maxLooks * all.length + maxNodes * fewElements;
  const addNode = (range: Range3d, contentRange: Range3d, found: Uint32Array): OpenNode => {
    const count = found.length < manyElements ? found.length : countVisible(boxes, found, range, is2d);
    const wantedCount = count > minHidingCrowd && !is2d ? countVisible(boxes, found, range, is2d, exposures) : count;
    return { node: writer.add(range, contentRange, count, wantedCount), range, found };
  };
  let level = [addNode(root, root, all)];
  const divider = new BoxDivider(boxes, is2d);
  while (level.length > 0) {
    const next: OpenNode[] = [];
    for (const { node, range, found } of level) {
      if (isFew(boxes, found, elementCount, range)) {
        writer.setKind(node, OutlineKind.Refined);
        continue;
      }
      looks -= found.length;
      if (writer.count >= maxNodes || looks < 0) return writer.finish();
      let childMask = 0;
      const children = divider.divide(range, found);
      for (let bit = 0; bit < children.length; bit++) {
        const [i, j, k] = [bit & 1, (bit >> 1) & 1, bit >> 2];
        const child = children[is2d ? 2 * i + j : 4 * i + 2 * j + k];
        if (child.found.length === 0) continue;
        childMask |= 1 << bit;
        next.push(addNode(child.range, findContentRange(boxes, child.found, child.range), child.found));
      }
      writer.setKind(node, OutlineKind.Divided, childMask);
    }
    level = next;
  }
  return writer.finish();
}

function isFew(boxes: Float64Array, found: Uint32Array, elementCount: number, range: Range3d): boolean {
  if (found.length > fewElements) return false;
  // One piece has about as many triangles as this many elements.
  let pieces = 0;
  for (const box of found) if (box >= elementCount) pieces += measureShare(boxes, 6 * box, range);
  return pieces <= 1;
}

/**
 * How many elements are large enough to be in a tile.
 * @param exposures counts each element by its own
 */
function countVisible(
  boxes: Float64Array,
  found: Uint32Array,
  range: Range3d,
  is2d: boolean,
  exposures?: Float32Array,
): number {
  const minSize = minElementPixels * computePixelSize(range, 1, is2d);
  let count = 0;
  for (let i = 0; i < found.length; i++) {
    const at = 6 * found[i];
    if (
      boxes[at + 3] - boxes[at] >= minSize ||
      boxes[at + 4] - boxes[at + 1] >= minSize ||
      boxes[at + 5] - boxes[at + 2] >= minSize
    )
      count += exposures?.[found[i]] ?? 1;
  }
  return count;
}

/** Which part of a box lies within a range that it meets. */
function measureShare(boxes: Float64Array, at: number, { low, high }: Range3d): number {
  const share = (from: number, to: number, rangeLow: number, rangeHigh: number) =>
    to > from ? (Math.min(to, rangeHigh) - Math.max(from, rangeLow)) / (to - from) : 1;
  return (
    share(boxes[at], boxes[at + 3], low.x, high.x) *
    share(boxes[at + 1], boxes[at + 4], low.y, high.y) *
    share(boxes[at + 2], boxes[at + 5], low.z, high.z)
  );
}

function findWithin(boxes: Float64Array, { low, high }: Range3d): Uint32Array {
  const { x: lowX, y: lowY, z: lowZ } = low;
  const { x: highX, y: highY, z: highZ } = high;
  const found = new Uint32Array(boxes.length / 6);
  let count = 0;
  for (let box = 0, at = 0; at < boxes.length; box++, at += 6) {
    if (boxes[at] > highX || boxes[at + 3] < lowX) continue;
    if (boxes[at + 1] > highY || boxes[at + 4] < lowY) continue;
    if (boxes[at + 2] > highZ || boxes[at + 5] < lowZ) continue;
    found[count++] = box;
  }
  return found.subarray(0, count);
}

/** Finds the boxes that meet the children of tiles. */
class BoxDivider {
  private readonly boxes: Float64Array;
  private readonly is2d: boolean;
  /** For the lower and the upper half of each division of a tile. */
  private readonly rooms: readonly Uint32Array[];

  constructor(boxes: Float64Array, is2d: boolean) {
    this.boxes = boxes;
    this.is2d = is2d;
    this.rooms = Array.from({ length: is2d ? 4 : 6 }, () => new Uint32Array(boxes.length / 6));
  }

  /** Returns the children in the order of `computeChildTileRanges`. Halves of halves, as most boxes meet only one of two. */
  divide(range: Range3d, found: Uint32Array, division = 0): readonly FoundBoxes[] {
    const { boxes, is2d, rooms } = this;
    if (2 * division === rooms.length) return [{ range, found: found.slice() }];
    const bisect = is2d ? bisectTileRange2d : bisectTileRange3d;
    const [lower, upper] = [range.clone(), range.clone()];
    bisect(lower, true);
    bisect(upper, false);
    const axis = upper.low.x > range.low.x ? 0 : upper.low.y > range.low.y ? 1 : 2;
    const middle = upper.low.at(axis);
    const [inLower, inUpper] = [rooms[2 * division], rooms[2 * division + 1]];
    let lowerCount = 0;
    let upperCount = 0;
    for (let i = 0; i < found.length; i++) {
      const box = found[i];
      const at = 6 * box + axis;
      if (boxes[at] <= middle) inLower[lowerCount++] = box;
      if (boxes[at + 3] >= middle) inUpper[upperCount++] = box;
    }
    return [
      ...this.divide(lower, inLower.subarray(0, lowerCount), division + 1),
      ...this.divide(upper, inUpper.subarray(0, upperCount), division + 1),
    ];
  }
}

/** Around what boxes have in a range that they meet. */
function findContentRange(boxes: Float64Array, found: Uint32Array, { low, high }: Range3d): Range3d {
  let [minX, minY, minZ, maxX, maxY, maxZ] = [high.x, high.y, high.z, low.x, low.y, low.z];
  for (let i = 0; i < found.length; i++) {
    const at = 6 * found[i];
    if (boxes[at] < minX) minX = boxes[at];
    if (boxes[at + 1] < minY) minY = boxes[at + 1];
    if (boxes[at + 2] < minZ) minZ = boxes[at + 2];
    if (boxes[at + 3] > maxX) maxX = boxes[at + 3];
    if (boxes[at + 4] > maxY) maxY = boxes[at + 4];
    if (boxes[at + 5] > maxZ) maxZ = boxes[at + 5];
  }
  return new Range3d(
    Math.max(minX, low.x),
    Math.max(minY, low.y),
    Math.max(minZ, low.z),
    Math.min(maxX, high.x),
    Math.min(maxY, high.y),
    Math.min(maxZ, high.z),
  );
}
