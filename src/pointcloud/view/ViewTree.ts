import { Logger } from "#core/logging/Logger.ts";
import { AList } from "#pointcloud/base/AList.ts";
import type { BlockIndex } from "#pointcloud/file/fileRecord.ts";
import { type Grid, GridIndex } from "#pointcloud/file/GridIndex.ts";
import type { PointDataRaw } from "#pointcloud/file/PointDataRaw.ts";
import type { TileIndex } from "#pointcloud/file/TileIndex.ts";
import type { Bounds } from "#pointcloud/space/Bounds.ts";

const viewLogCategory = "pointcloud.ViewTree";

/** A block of a level, with its tiles once they are loaded. */
export class Block {
  private readonly blockIndex: BlockIndex;
  private readonly tiles = new Map<string, TileIndex>();

  constructor(blockIndex: BlockIndex) {
    this.blockIndex = blockIndex;
  }

  getBlockIndex(): BlockIndex {
    return this.blockIndex;
  }

  /** Names the block among all of its cloud. */
  getKey(): string {
    return `B${this.blockIndex.level}/${this.blockIndex.gridIndex}`;
  }

  setTiles(tiles: readonly TileIndex[]): void {
    for (const tile of tiles) this.tiles.set(String(tile.gridIndex), tile);
  }

  getTiles(): Iterable<TileIndex> {
    return this.tiles.values();
  }

  findTile(gridIndex: GridIndex): TileIndex | undefined {
    return this.tiles.get(String(gridIndex));
  }
}

export class Level {
  private readonly index: number;
  private readonly blockGrid: Grid;
  private readonly tileGrid: Grid;
  private blocks = new Map<string, Block>();

  constructor(index: number, blockGrid: Grid, tileGrid: Grid, blocks: readonly Block[]) {
    this.index = index;
    this.blockGrid = blockGrid;
    this.tileGrid = tileGrid;
    this.setBlockList(blocks);
  }

  getIndex(): number {
    return this.index;
  }

  getBlockGrid(): Grid {
    return this.blockGrid;
  }

  getTileGrid(): Grid {
    return this.tileGrid;
  }

  getBlocks(): readonly Block[] {
    return [...this.blocks.values()];
  }

  setBlockList(blocks: readonly Block[]): void {
    this.blocks = new Map(blocks.map((block) => [String(block.getBlockIndex().gridIndex), block]));
  }

  findBlockGridIndex(gridIndex: GridIndex): Block | undefined {
    return this.blocks.get(String(gridIndex));
  }
}

/** What a view wants of a cloud in one frame. */
export interface ViewRequest {
  /** In seconds of `ASystem.time`. */
  readonly frameTime: number;
}

/** Finds the points of tiles that are loaded. */
interface LoadedTiles {
  isTileLoaded(tile: TileIndex): PointDataRaw | undefined;
}

/** Where in space the data of a cloud are. */
export class ViewTree {
  private readonly loadedTiles: LoadedTiles;
  private readonly levels: readonly Level[];
  private readonly dataBounds: Bounds;

  constructor(loadedTiles: LoadedTiles, levels: readonly Level[], dataBounds: Bounds) {
    this.loadedTiles = loadedTiles;
    this.levels = levels;
    this.dataBounds = dataBounds;
  }

  /** The finest first. */
  getLevels(): readonly Level[] {
    return this.levels;
  }

  getDataBounds(): Bounds {
    return this.dataBounds;
  }

  /**
   * Returns the blocks that no coarser one represents. Files may leave out tiles of single points, so some are on finer
   * levels. The coarsest level isn't drawn.
   */
  findRootBlocks(): AList<Block> {
    const { length } = this.levels;
    const start = Math.max(0, length - 6);
    Logger.logInfo(viewLogCategory, `Finding root blocks starting at level index ${start} of ${length}`);
    const roots = new AList<Block>();
    const enclosing = new GridIndex();
    for (let i = start; i <= length - 2; i++) {
      for (const block of this.levels[i].getBlocks()) {
        const { gridIndex } = block.getBlockIndex();
        gridIndex.getNextLevelIndex(enclosing);
        if (i < length - 2) {
          if (this.levels[i + 1].findBlockGridIndex(enclosing)) continue;
          Logger.logInfo(viewLogCategory, `Block L${i} ${gridIndex} is non-top root`);
        }
        roots.add(block);
      }
    }
    Logger.logInfo(viewLogCategory, `Found ${roots.size()} root blocks`);
    return roots;
  }

  /** Nothing changes without blocks. */
  setLevelBlocks(level: Level, blockIndexes: readonly BlockIndex[] | undefined): void {
    if (!blockIndexes) return;
    level.setBlockList(blockIndexes.map((blockIndex) => new Block(blockIndex)));
    Logger.logInfo(viewLogCategory, `Loaded ${blockIndexes.length} blocks for level ${level.getIndex()}`);
  }

  /** Fills `missingTiles` with those whose points aren't loaded. The others count as used in this frame. */
  checkDataAvailable({ frameTime }: ViewRequest, tiles: AList<TileIndex>, missingTiles: AList<TileIndex>): void {
    missingTiles.clear();
    for (const tile of tiles) {
      const data = this.loadedTiles.isTileLoaded(tile);
      if (data) data.tileIndex.accessTime = frameTime;
      else missingTiles.add(tile);
    }
  }
}
