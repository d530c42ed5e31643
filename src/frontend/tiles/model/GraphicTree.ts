import type { ViewFlagOverrides } from "#common/render/ViewFlags.ts";
import { compareStrings } from "#core/collections/compare.ts";
import type { TileTreeOwner, TileTreeSupplier } from "#frontend/connection/TileTreeRegistry.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { RenderGraphic } from "#frontend/render/RenderGraphic.ts";
import { Tile, type TileContent } from "#frontend/tiles/Tile.ts";
import type { TileDrawArgs } from "#frontend/tiles/TileDrawArgs.ts";
import type { TileRequestChannel } from "#frontend/tiles/TileRequestChannel.ts";
import { TileLoadPriority, TileTree } from "#frontend/tiles/TileTree.ts";
import { type TileHit, TileTreeReference } from "#frontend/tiles/TileTreeReference.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";

/** A graphic that views show like a model. */
export interface GraphicTreeArgs {
  /** Unique among the graphics of the connection. */
  readonly id: string;
  /** The model that its features belong to, in practice a transient id. */
  readonly modelId: string;
  /** In world coordinates. The tree owns it. */
  readonly graphic: RenderGraphic;
  readonly viewFlags?: ViewFlagOverrides;
}

/** The one tile of a `GraphicTree`. It has its graphic from the start. */
class GraphicTile extends Tile {
  constructor(tree: GraphicTree, graphic: RenderGraphic) {
    const range = Range3d.createNull();
    graphic.unionRange(range);
    super({ range, contentId: tree.id, maximumSize: 1, isLeaf: true }, tree);
    this.setContent({ graphic });
  }

  override get channel(): TileRequestChannel {
    return this.tree.tileAdmin.channels.getForHttp("render-graphic-tile");
  }

  protected override _loadChildren(resolve: (children: undefined) => void): void {
    resolve(undefined);
  }

  override async requestContent(): Promise<string> {
    return this.tree.id;
  }

  override async readContent(): Promise<TileContent> {
    return {};
  }

  /** The graphic can't be reloaded. */
  override freeMemory(): void {}
}

/** A tree of one tile, which shows one graphic. */
export class GraphicTree extends TileTree {
  readonly rootTile: Tile;
  private readonly viewFlags: ViewFlagOverrides;

  constructor({ id, modelId, graphic, viewFlags }: GraphicTreeArgs, varnix: VarnixConnection) {
    super({ varnix, id, modelId, location: Transform.createIdentity(), priority: TileLoadPriority.Primary });
    this.viewFlags = viewFlags ?? {};
    this.rootTile = new GraphicTile(this, graphic);
  }

  get is3d(): boolean {
    return true;
  }

  get maxDepth(): undefined {
    return undefined;
  }

  get viewFlagOverrides(): ViewFlagOverrides {
    return this.viewFlags;
  }

  protected override _selectTiles(args: TileDrawArgs): Tile[] {
    args.markUsed(this.rootTile);
    return [this.rootTile];
  }

  override draw(args: TileDrawArgs): void {
    for (const tile of this.selectTiles(args)) tile.drawGraphics(args);
    args.drawGraphics();
  }

  override prune(): void {}
}

const graphicTreeSupplier: TileTreeSupplier<GraphicTreeArgs, GraphicTree> = {
  compareTileTreeIds: (lhs, rhs) => compareStrings(lhs.id, rhs.id),
  createTileTree: async (args, varnix) => new GraphicTree(args, varnix),
};

export interface GraphicRefOptions {
  readonly getToolTip?: (hit: TileHit) => Promise<HTMLElement | string | undefined>;
  readonly planarClipMaskPriority?: number;
}

/** Shows one graphic in a view, like a model. */
export class GraphicRef extends TileTreeReference {
  readonly treeOwner: TileTreeOwner<GraphicTree, GraphicTreeArgs>;
  private readonly modelId: string;
  private readonly options: GraphicRefOptions;

  constructor(args: GraphicTreeArgs, varnix: VarnixConnection, options: GraphicRefOptions = {}) {
    super();
    this.treeOwner = varnix.tiles.getTileTreeOwner(args, graphicTreeSupplier);
    this.modelId = args.modelId;
    this.options = options;
  }

  override get planarClipMaskPriority(): number {
    return this.options.planarClipMaskPriority ?? super.planarClipMaskPriority;
  }

  override canSupplyToolTip(hit: TileHit): boolean {
    return this.options.getToolTip !== undefined && hit.modelId === this.modelId;
  }

  override async getToolTip(hit: TileHit): Promise<HTMLElement | string | undefined> {
    return this.canSupplyToolTip(hit) ? this.options.getToolTip?.(hit) : undefined;
  }
}
