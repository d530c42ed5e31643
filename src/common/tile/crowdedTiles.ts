import type { Range3d } from "#geometry/foundation/Range3d.ts";
import { defaultTileScreenSize, minToleranceRatioMultiplier } from "./childTiles.ts";

/** A tile has at most as many elements; the rest is left to its children. */
export const maxTileElements = 20_000;
/** Elements that measure less aren't in a tile, in its pixels. */
export const minElementPixels = 2.5;
/** From as far as a crowd is this dense, in pixels, nobody sees that it has fewer elements than there are. */
export const crowdPixels = 1.5;
/** Tiles with more elements than this have less detail where no graphics card draws them. */
const denseElements = 1500;

/**
 * How many times larger than usual the smallest detail of a tile is where software draws it. In a crowd each element is
 * small, and most of it is hidden: nobody misses its details.
 */
export function computeCoarseness(elementCount: number): number {
  return Math.min(Math.max(Math.sqrt(elementCount / denseElements), 1), 3);
}

/** How far so many elements lie apart on the largest side of a box, in metres. */
export function measureSpacing(range: Range3d, count: number): number {
  const [x, y, z] = [range.xLength(), range.yLength(), range.zLength()];
  return Math.sqrt(Math.max(x * y, y * z, z * x) / count);
}

/**
 * Up to how many pixels a tile will be fine enough, as far as that follows from its elements.
 * @param elementCount those that are large enough to be in it
 */
export function estimateMaximumSize(range: Range3d, elementCount: number, isDrawnBySoftware: boolean): number {
  const detail = isDrawnBySoftware ? Math.min(1, 2 / computeCoarseness(elementCount)) : 1;
  if (elementCount <= maxTileElements) return defaultTileScreenSize * detail;
  const pixel = range.diagonal().magnitude() / (defaultTileScreenSize * minToleranceRatioMultiplier);
  return defaultTileScreenSize * Math.min(detail, (crowdPixels * pixel) / measureSpacing(range, maxTileElements));
}
