import { BatchType } from "#common/render/BatchType.ts";
import { parseContentId } from "#common/tile/ContentIdProvider.ts";
import { computeChildTileRanges } from "#common/tile/childTiles.ts";
import { computeCoarseness, maxTileElements, minElementPixels, minHidingCrowd } from "#common/tile/crowdedTiles.ts";
import { ContentFlags, contentFlagsFromId } from "#common/tile/TileOptions.ts";
import { isSeenFromOutside, parseVarnixTileTreeId, type VarnixTileTreeId } from "#common/tile/VarnixTileTreeId.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import { computePixelSize } from "#native/tiles/build/TileContents.ts";
import { BoxIndex, type BoxSelection } from "./BoxIndex.ts";
import type { TileModel } from "./readTileModel.ts";
import { findTileRange, findTreeRange } from "./tileRange.ts";

/** The first tile of a model has fewer, so that something is seen soon. */
export const maxRootElements = 4000;

/** What the ids of a tile say, and which elements it shows. */
export class TilePlan {
  readonly model: TileModel;
  readonly treeId: string;
  readonly tree: VarnixTileTreeId;
  readonly position: ReturnType<typeof parseContentId>;
  /** In the tree's coordinates. */
  readonly range: Range3d;
  readonly expansion: number;
  readonly allowInstancing: boolean;
  /** How many elements there are that are large enough to be seen. */
  readonly elementCount: number;
  readonly coarseness: number;
  /** Elements that are smaller can't be seen alone. */
  readonly minSize: number;
  private readonly index: BoxIndex;
  private readonly searched: Range3d;
  private readonly children: readonly Range3d[];
  private readonly maxCount: number;

  /**
   * Throws for malformed ids.
   * @param elementCount if it is known
   */
  constructor(model: TileModel, treeId: string, contentId: string, elementCount?: number) {
    const { is2d } = model;
    this.model = model;
    this.treeId = treeId;
    this.tree = parseVarnixTileTreeId(treeId).treeId;
    this.position = parseContentId(contentId);
    this.range = findTileRange(findTreeRange(model, this.tree), this.position, is2d);
    this.expansion = this.tree.type === BatchType.Primary ? 0 : this.tree.expansion;
    this.children = computeChildTileRanges({ range: this.range }, { is2d }).map((child) => child.range);
    // Elements that lie outside may reach into the tile.
    this.searched = this.range.clone();
    for (const reached of [this.searched, ...this.children]) reached.expandInPlace(this.expansion);
    this.allowInstancing = (contentFlagsFromId(contentId) & ContentFlags.AllowInstancing) !== 0;
    const smallest = minElementPixels * computePixelSize(this.range, this.position.multiplier, is2d);
    this.maxCount = this.position.depth === 0 ? maxRootElements : maxTileElements;
    this.index = new BoxIndex(model.index);
    this.elementCount = elementCount ?? this.index.countLarge(this.searched, smallest);
    this.coarseness = this.allowInstancing ? 1 : computeCoarseness(Math.min(this.elementCount, this.maxCount));
    this.minSize = this.coarseness * smallest;
  }

  select(count = this.maxCount): BoxSelection {
    const { is2d, leastSizes } = this.model;
    const hidesSome = this.elementCount > minHidingCrowd && !is2d && isSeenFromOutside(this.tree);
    const hasStandIns = !is2d || leastSizes.others > 0;
    return this.index.select(this.searched, this.minSize, count, this.children, hidesSome, hasStandIns);
  }
}
