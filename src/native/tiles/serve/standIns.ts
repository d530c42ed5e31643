import type { Range3d } from "#geometry/foundation/Range3d.ts";
import type { TileElement } from "#native/tiles/build/TileElement.ts";
import { type Matrix3x4, multiplyMatrices, toTransform } from "#native/tiles/shapes/Shape.ts";
import { maxStretch } from "./BoxIndex.ts";

/** What gets taller hides more of what lies behind it: heights grow by this power of the scale. */
const heightPower = 0.6;

/** An element that represents others which are too small to be seen: larger, but on the same ground. */
export function enlarge(element: TileElement, scale: number): TileElement {
  const larger = scaleOnGround(element.range, [scale, scale, scale ** heightPower]);
  return { ...element, matrix: multiplyMatrices(larger, element.matrix), isStandIn: true };
}

/** The side of a square that covers as much as the largest side of a box. Long thin ones count as less thin. */
export function measureFace(range: Range3d): number {
  const [x, y, z] = [range.xLength(), range.yLength(), range.zLength()];
  return Math.max(Math.sqrt(Math.max(x * y, y * z, z * x)), Math.max(x, y, z) / maxStretch);
}

/** How many times as long an element gets at most that represents a crowd. */
const maxGrowth = 1.5;

/**
 * An element that covers as much as `count` of its size. Bars get thicker, which is hardly seen from as far as such tiles
 * are made for; then all grow a little.
 */
export function standForCrowd(element: TileElement, count: number): TileElement {
  const { range } = element;
  const sides = [range.xLength(), range.yLength(), range.zLength()];
  const [, breadth, length] = sides.toSorted((a, b) => a - b);
  const thickening = Math.min(count, length / (breadth || length || 1));
  const growth = Math.min(Math.sqrt(count / thickening), maxGrowth);
  const scales = sides.map((side) => (side === length ? growth : growth * thickening));
  const bulk = scaleOnGround(range, scales);
  return { ...element, bulk, range: toTransform(bulk).multiplyRange(range) };
}

/** About the middle of the lower side: half of what stands on the ground would sink into it otherwise. */
function scaleOnGround({ center, low }: Range3d, [x, y, z]: readonly number[]): Matrix3x4 {
  return [x, 0, 0, (1 - x) * center.x, 0, y, 0, (1 - y) * center.y, 0, 0, z, (1 - z) * low.z];
}
