import type { Range3d } from "#geometry/foundation/Range3d.ts";
import { defaultTileScreenSize, minToleranceRatioMultiplier } from "./childTiles.ts";

/** A tile has at most as many elements; the rest is left to its children. */
export const maxTileElements = 20_000;
/** Smaller elements vanish when people zoom out: they aren't in a tile. In its pixels. */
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

/** A tile with more elements than this leaves out those that lie deep within the crowd. */
export const minHidingCrowd = 1000;

/** How far crowds are looked through to find out what lies deep within, in mean distances between their elements. */
export const crowdReach = 8;
/** The largest part of its elements that is wanted in a tile that lies deep within a crowd. */
const deepShare = 1 / 8;

/** From how far away a crowd hides all of a tile within it, in metres. */
export function findHidingDistance(range: Range3d, elementCount: number, wantedCount: number): number {
  if (wantedCount > deepShare * elementCount) return Number.POSITIVE_INFINITY;
  return crowdReach * Math.cbrt((range.xLength() * range.yLength() * range.zLength()) / elementCount);
}

/** How far this many elements lie apart on the largest side of a box, in metres. */
export function measureSpacing(range: Range3d, count: number): number {
  const [x, y, z] = [range.xLength(), range.yLength(), range.zLength()];
  return Math.sqrt(Math.max(x * y, y * z, z * x) / count);
}

/**
 * Up to how many pixels a tile will be fine enough, as far as that follows from its elements.
 * @param elementCount those that are large enough to be in it
 * @param wantedCount without those that lie deep within the crowd
 */
export function estimateMaximumSize(
  range: Range3d,
  elementCount: number,
  wantedCount: number,
  isDrawnBySoftware: boolean,
): number {
  const detail = isDrawnBySoftware ? Math.min(1, 2 / computeCoarseness(elementCount)) : 1;
  if (elementCount <= maxTileElements) return defaultTileScreenSize * detail;
  const pixel = range.diagonal().magnitude() / (defaultTileScreenSize * minToleranceRatioMultiplier);
  const crowdDetail = (crowdPixels * pixel) / measureSpacing(range, maxTileElements);
  const clarity = measureClarity(elementCount, Math.min(1, maxTileElements / wantedCount));
  return defaultTileScreenSize * limitCrowdDetail(detail, crowdDetail, clarity);
}

/**
 * Returns the detail that is left, from 0 to 1, in a tile that omits some of its elements. If the omitted ones are hidden
 * anyway, the others are seen whole, and their own details are missed sooner.
 * @param shownShare the share of the visible elements that the tile has
 */
export function measureClarity(elementCount: number, shownShare: number): number {
  return shownShare * Math.min(1, maxTileElements / elementCount) ** 0.25;
}

/**
 * How much detail a tile has in a crowd.
 * @param detail with all elements
 * @param crowdDetail with few of them: from as far as that, nobody sees it
 * @param clarity see `measureClarity`
 */
export function limitCrowdDetail(detail: number, crowdDetail: number, clarity: number): number {
  return Math.min(detail, Math.max(crowdDetail, detail * clarity));
}
