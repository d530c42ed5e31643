import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import { computeChildTileRanges, defaultTileScreenSize, minToleranceRatioMultiplier } from "./childTiles.ts";
import { measureSpacing, minElementPixels } from "./crowdedTiles.ts";
import { noNode, OutlineKind, rootNode, type TreeOutline } from "./TreeOutline.ts";

/** How many times coarser a tile may be that crowds of elements hide: it hardly shows through them. */
export const hiddenModifier = 3;

/** How often the elements of a tile would have to cover its side so that nobody sees through them. */
const opaqueLayers = 3;

/**
 * For each axis, on which side of a tile the eye is: -1, 1, or 0 if it is level with the tile. All are 0 for an eye in the
 * tile or in one beside it, which sees the tile from too near to be hidden.
 */
export type EyeSides = readonly [x: number, y: number, z: number];

export function findEyeSides({ low, high }: Range3d, eye: Point3d): EyeSides {
  const isNear = (at: number, from: number, to: number) => Math.abs(2 * at - from - to) <= 3 * (to - from);
  if (isNear(eye.x, low.x, high.x) && isNear(eye.y, low.y, high.y) && isNear(eye.z, low.z, high.z)) return [0, 0, 0];
  return [getSide(eye.x, low.x, high.x), getSide(eye.y, low.y, high.y), getSide(eye.z, low.z, high.z)];
}

/**
 * Whether crowds of elements hide all of a tile. A look at it leads through the tiles beside it that are nearer to the eye,
 * and at least through the whole width of one of them.
 * @param root the range of the tree
 * @param depth of the tile
 */
export function isTileHidden(
  outline: TreeOutline,
  root: Range3d,
  range: Range3d,
  depth: number,
  sides: EyeSides,
): boolean {
  if (sides.every((side) => side === 0)) return false;
  // Only elements that are seen from far away are sure to cover much.
  const count = outline.getElementCount(rootNode) / 8 ** depth;
  const size = (minElementPixels * root.diagonal().magnitude()) / (defaultTileScreenSize * minToleranceRatioMultiplier);
  if ((size / measureSpacing(range, count)) ** 2 < opaqueLayers) return false;
  const { center } = range;
  for (let bits = 1; bits < 8; bits++) {
    const [x, y, z] = sides.map((side, axis) => (bits & (1 << axis) ? side : 0));
    if (x === 0 && y === 0 && z === 0) continue;
    const beside = new Point3d(
      center.x + x * range.xLength(),
      center.y + y * range.yLength(),
      center.z + z * range.zLength(),
    );
    if (!isEvenlyFull(outline, findNode(outline, root, depth, beside), count)) return false;
  }
  return true;
}

/** On which side of an interval a value lies; 0 within. */
const getSide = (value: number, low: number, high: number): number => (value > high ? 1 : value < low ? -1 : 0);

function findNode(outline: TreeOutline, root: Range3d, depth: number, point: Point3d): number {
  let [node, range] = [rootNode, root];
  for (let level = 0; level < depth && node !== noNode; level++) {
    const children = computeChildTileRanges({ range }, { is2d: false });
    const index = children.findIndex((child) => child.range.containsPoint(point));
    if (index < 0) return noNode;
    node = outline.findChild(node, index >> 2, (index >> 1) & 1, index & 1);
    range = children[index].range;
  }
  return node;
}

/** Whether each eighth of a tile has at least half of its share of this many elements. */
function isEvenlyFull(outline: TreeOutline, node: number, count: number): boolean {
  if (node === noNode || outline.getKind(node) !== OutlineKind.Divided) return false;
  for (let bits = 0; bits < 8; bits++) {
    const child = outline.findChild(node, bits & 1, (bits >> 1) & 1, bits >> 2);
    if (child === noNode || outline.getElementCount(child) < count / 16) return false;
  }
  return true;
}
