import { BatchType } from "#common/render/BatchType.ts";
import { parseContentId, type TilePosition } from "#common/tile/ContentIdProvider.ts";
import { halveTileRange } from "#common/tile/childTiles.ts";
import type { VarnixTileTreeId } from "#common/tile/VarnixTileTreeId.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { TileModel } from "./readTileModel.ts";

/**
 * The range of a tree's root tile: somewhat larger than what the model holds, with sides at round numbers, so that small
 * edits seldom move the tiles. The model never reaches the high sides.
 */
export function computeRootRange(contentRange: Range3d): Range3d {
  if (contentRange.isNull) return new Range3d(0, 0, 0, 1, 1, 1);
  const longest = Math.max(contentRange.xLength(), contentRange.yLength(), contentRange.zLength(), 1e-3);
  const step = 2 ** Math.ceil(Math.log2(longest)) / 16;
  const down = (value: number) => Math.floor(value / step) * step;
  const up = (value: number) => (Math.floor(value / step) + 1) * step;
  const { low, high } = contentRange;
  return new Range3d(down(low.x), down(low.y), down(low.z), up(high.x), up(high.y), up(high.z));
}

/** The range of the root tile of one tree of a model, whose elements may reach beyond themselves. */
export function findTreeRange(model: Pick<TileModel, "rootRange">, tree?: VarnixTileTreeId): Range3d {
  const range = toRange(model.rootRange);
  if (tree && tree.type !== BatchType.Primary && tree.expansion > 0) range.expandInPlace(tree.expansion);
  return range;
}

/** Whether a tile shows all of its tree, no larger than usual. Pages ask for it first. */
export function isFirstTile(contentId: string): boolean {
  const { depth, multiplier } = parseContentId(contentId);
  return depth === 0 && multiplier === 1;
}

/** Halves the root's range along the bits of the position, the highest first. */
export function findTileRange(root: Range3d, { depth, i, j, k }: TilePosition, is2d: boolean): Range3d {
  const range = root.clone();
  for (let level = depth - 1; level >= 0; level--) {
    // Positions of deep tiles have more bits than bitwise operators take.
    const bit = 2 ** level;
    halveTileRange(range, Math.floor(i / bit) % 2, Math.floor(j / bit) % 2, Math.floor(k / bit) % 2, is2d);
  }
  return range;
}

/** The box that low x, y, z and high x, y, z describe. */
export function toRange([lowX, lowY, lowZ, highX, highY, highZ]: Float64Array): Range3d {
  return new Range3d(lowX, lowY, lowZ, highX, highY, highZ);
}
