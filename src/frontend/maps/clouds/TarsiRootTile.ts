import { Tile, type TileContent, type TileParams } from "#frontend/tiles/Tile.ts";
import type { TileRequestChannel } from "#frontend/tiles/TileRequestChannel.ts";
import type { TileTree } from "#frontend/tiles/TileTree.ts";

/** The one tile of a point cloud's tree. It loads nothing: the tree draws from the data manager of the cloud. */
export class TarsiRootTile extends Tile {
  constructor(params: TileParams, tree: TileTree) {
    super(params, tree);
  }

  override get channel(): TileRequestChannel {
    return this.tree.tileAdmin.channels.getForHttp("daxeljs-tarsi");
  }

  override get isEmpty(): boolean {
    return this.range.isNull;
  }

  protected override _loadChildren(resolve: (children: undefined) => void): void {
    resolve(undefined);
  }

  override async requestContent(): Promise<undefined> {
    return undefined;
  }

  override async readContent(): Promise<TileContent> {
    return {};
  }

  override freeMemory(): void {}
}
