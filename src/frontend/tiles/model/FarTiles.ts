import { defaultTileScreenSize } from "#common/tile/childTiles.ts";
import { rootNode } from "#common/tile/TreeOutline.ts";
import type { QoTimePoint } from "#core/time/QoTimePoint.ts";
import type { RenderMemoryStatistics } from "#frontend/render/RenderMemoryStatistics.ts";
import type { Tile } from "#frontend/tiles/Tile.ts";
import type { TileDrawArgs } from "#frontend/tiles/TileDrawArgs.ts";
import { VarnixTile } from "./VarnixTile.ts";

/** Each tile is this many times coarser than the one before it. */
const coarsening = 2;
/** The coarsest tile is 2^6 times coarser than the first one of the model. */
const maxTiles = 6;
/**
 * How many times larger a tile could be shown than it is. A few small things represent many there, which is seen from near.
 */
const reserve = 2;
/** The first tile of a model with fewer elements is drawn in hardly more time. */
const minElements = 100;

/**
 * Tiles that show all of a model where it is small in a view, as one among a thousand. They are coarser than the first tile of
 * its tree, which is made for half of a window.
 */
export class FarTiles {
  private readonly root: VarnixTile;
  /** The finest first. Empty until a view needs one of them. */
  private tiles: readonly VarnixTile[] = [];

  constructor(root: VarnixTile) {
    this.root = root;
  }

  /** Adds the tile that a view shows in place of the tree's own. Returns false if it needs those. */
  selectTile(selected: Tile[], args: TileDrawArgs): boolean {
    const { root } = this;
    if (!root.tree.isOneOfMany) return this.selectInstead(selected, args);
    const size = reserve * args.getBoxPixelSize(root, true);
    if (size * coarsening > defaultTileScreenSize) return this.selectInstead(selected, args);
    const { outline } = root.tree;
    if (!outline || outline.getElementCount(rootNode) < minElements) return false;
    if (this.tiles.length === 0) this.tiles = createTiles(root);
    const wanted = this.tiles.findLast(({ maximumSize }) => size <= maximumSize);
    if (!wanted) return this.selectInstead(selected, args);
    if (root.isRegionCulled(args)) {
      if (args.hasSurroundings) args.preloadLater(wanted);
      return true;
    }
    args.insertMissing(wanted);
    const shown = wanted.isReady ? wanted : [root, ...this.tiles].find(({ isReady }) => isReady);
    if (shown) select(shown, selected, args);
    return true;
  }

  /** Adds a tile that is there while the first one of the tree isn't. */
  private selectInstead(selected: Tile[], args: TileDrawArgs): boolean {
    const { root } = this;
    const ready = root.isReady ? undefined : this.tiles.find(({ isReady }) => isReady);
    if (!ready) return false;
    if (!root.selectTiles(selected, args)) select(ready, selected, args);
    return true;
  }

  /** Frees those that nobody has used since the time given. */
  prune(olderThan: QoTimePoint): void {
    for (const tile of this.tiles) if (tile.usageMarker.isExpired(olderThan)) tile.disposeContents();
  }

  collectStatistics(statistics: RenderMemoryStatistics): void {
    for (const tile of this.tiles) tile.collectStatistics(statistics);
  }

  dispose(): void {
    for (const tile of this.tiles) tile.dispose();
  }
}

function select(tile: VarnixTile, selected: Tile[], args: TileDrawArgs): void {
  args.markUsed(tile);
  if (tile.hasGraphics) selected.push(tile);
}

function createTiles(root: VarnixTile): VarnixTile[] {
  const { contentId, range, tree } = root;
  return Array.from({ length: maxTiles }, (_, index) => {
    const multiplier = coarsening ** -(index + 1);
    const params = {
      contentId: tree.contentIdProvider.idFromParentAndMultiplier(contentId, multiplier),
      maximumSize: multiplier * defaultTileScreenSize,
      range,
      parent: root,
    };
    return new VarnixTile(params, tree);
  });
}
