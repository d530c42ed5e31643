import { Logger } from "#core/logging/Logger.ts";
import { ALong } from "#pointcloud/base/ALong.ts";
import { ASystem } from "#pointcloud/base/ASystem.ts";
import { StringMap } from "#pointcloud/base/StringMap.ts";
import type { CRS } from "#pointcloud/crs/CRS.ts";
import { PointDataRaw } from "#pointcloud/file/PointDataRaw.ts";
import type { TileIndex } from "#pointcloud/file/TileIndex.ts";
import type { TPCReader } from "#pointcloud/file/TPCReader.ts";
import { ReadRequest } from "#pointcloud/points/ReadRequest.ts";
import type { FrameData } from "./FrameData.ts";
import { Block, Level, ViewTree } from "./ViewTree.ts";

const logCategory = "pointcloud.DataManager";

/** How much is asked of a server at the same time. */
const maxLoads = 4;
/** How many bytes of points one load fetches, unless a single tile has more. */
const maxLoadSize = 2 * 1024 * 1024;
/** How often a part that can't be read is asked for at once, and after how many seconds again. */
const maxAttempts = 3;
const retryDelay = 60;

/** What is loaded of an open cloud. All views that show it share it. */
export class DataManager {
  /** After how many seconds without use the points of a tile may be dropped. */
  static POINT_DATA_EXIRE_TIME = 60;

  /** Called when something that was missing has been loaded, or turned out to be unreadable. */
  onDataLoaded: (() => void) | undefined;
  /** Called with the points of a tile before they count as loaded. */
  prepareTile: ((points: PointDataRaw) => Promise<void>) | undefined;
  /** Above this many bytes of points, those go that were not used for the longest time. */
  maxDataSize = 256 * 1024 * 1024;

  readonly pointCloudCRS: CRS;
  private reader: TPCReader | undefined;
  private spatialIndex: ViewTree | undefined;
  private readonly dataPool = new StringMap<PointDataRaw>();
  private readonly levelsLoading = new StringMap<Level>();
  private readonly levelsLoaded = new StringMap<Level>();
  private readonly blocksLoading = new StringMap<Block>();
  private readonly blocksLoaded = new StringMap<Block>();
  private readonly tilesLoading = new StringMap<TileIndex>();
  private readonly tilesLoaded = new StringMap<TileIndex>();
  /** How often a part failed to load, and when it last did. */
  private readonly failures = new StringMap<{ readonly count: number; readonly time: number }>();
  private numLoads = 0;
  private loadedDataSize = ALong.ZERO;
  private garbageCollectTime = 0;

  /** Takes the system of the file unless another one is given. */
  constructor(pointCloudReader: TPCReader, pointCloudCRS?: CRS, dataFormat: string = PointDataRaw.TYPE) {
    ASystem.assert0(dataFormat === PointDataRaw.TYPE, `Unknown format of points: ${dataFormat}`);
    this.reader = pointCloudReader;
    this.pointCloudCRS = pointCloudCRS ?? pointCloudReader.getFileCRS();
    Logger.logInfo(logCategory, `Pointcloud CRS is ${this.pointCloudCRS}`);
    this.spatialIndex = this.createSpatialIndex();
  }

  createSpatialIndex(): ViewTree {
    const { reader } = this;
    ASystem.assert0(reader !== undefined, "The point cloud is closed");
    Logger.logInfo(logCategory, "Creating pointcloud spatial index");
    const levels = Array.from({ length: reader.getLevelCount() }, (_, i) => {
      const indexes = reader.peekBlockIndexes(i);
      const blocks = indexes?.map((index) => new Block(index)) ?? [];
      Logger.logInfo(logCategory, `Level ${i} has ${blocks.length} blocks`);
      const level = new Level(i, reader.getLevelBlockGrid(i), reader.getLevelTileGrid(i), blocks);
      if (indexes) this.levelsLoaded.set(getLevelKey(level), level);
      return level;
    });
    const bounds = reader.getFileBounds();
    Logger.logInfo(logCategory, `The data bounds are ${bounds}`);
    return new ViewTree(this, levels, bounds);
  }

  /** Throws when the cloud is closed. */
  getViewTree(): ViewTree {
    ASystem.assert0(this.spatialIndex !== undefined, "The point cloud is closed");
    return this.spatialIndex;
  }

  /** Returns how far apart the points of a level are. */
  getLevelSpacing(level: number): number {
    return this.reader?.getLevelSpacing(level) ?? 0;
  }

  /** How many bytes of points are in memory. */
  getLoadedDataSize(): ALong {
    return this.loadedDataSize;
  }

  /** Returns the points of a tile if they are loaded. */
  isTileLoaded(tileIndex: TileIndex): PointDataRaw | undefined {
    return this.dataPool.get(tileIndex.key);
  }

  /** "missing" for a level whose blocks can be asked for. */
  getLevelState(level: Level): "loaded" | "missing" | "unreadable" {
    const key = getLevelKey(level);
    if (this.levelsLoaded.contains(key)) return "loaded";
    return this.isUnreadable(key) ? "unreadable" : "missing";
  }

  /** "missing" for a block whose tiles can be asked for. */
  getBlockState(block: Block): "loaded" | "missing" | "unreadable" {
    const key = block.getKey();
    if (this.blocksLoaded.contains(key)) return "loaded";
    return this.isUnreadable(key) ? "unreadable" : "missing";
  }

  /** Whether there is no use in asking for a part now. */
  isUnreadable(key: string): boolean {
    const { count = 0, time = 0 } = this.failures.get(key) ?? {};
    return count >= maxAttempts && ASystem.time() < time + retryDelay;
  }

  // Loading

  /** Starts to load what a frame lacks, the most wanted first. What doesn't fit in now is left for the next frame. */
  load({ levelsToLoad, blocksToLoad, tilesToLoad }: FrameData): void {
    for (const level of levelsToLoad) {
      const key = getLevelKey(level);
      if (this.mayLoad(key, this.levelsLoading))
        void this.run(this.levelsLoading, [[key, level]], () => this.loadLevel(level));
    }
    for (const block of blocksToLoad) {
      const key = block.getKey();
      if (this.mayLoad(key, this.blocksLoading))
        void this.run(this.blocksLoading, [[key, block]], () => this.loadBlock(block));
    }
    let batch: TileIndex[] = [];
    let size = 0;
    for (const tile of tilesToLoad) {
      if (!this.mayLoad(tile.key, this.tilesLoading)) continue;
      if (batch.length > 0 && size + tile.location.size > maxLoadSize) {
        void this.loadTiles(batch);
        batch = [];
        size = 0;
        if (this.numLoads >= maxLoads) return;
      }
      batch.push(tile);
      size += tile.location.size;
    }
    if (batch.length > 0) void this.loadTiles(batch);
  }

  private mayLoad(key: string, loading: StringMap<unknown>): boolean {
    return this.numLoads < maxLoads && !loading.contains(key) && !this.isUnreadable(key);
  }

  private async loadLevel(level: Level): Promise<void> {
    const blocks = await this.reader?.readBlockIndexes(level.getIndex());
    this.spatialIndex?.setLevelBlocks(level, blocks);
    this.levelsLoaded.set(getLevelKey(level), level);
  }

  private async loadBlock(block: Block): Promise<void> {
    block.setTiles((await this.reader?.readTileIndexes(block.getBlockIndex())) ?? []);
    this.blocksLoaded.set(block.getKey(), block);
  }

  private loadTiles(tiles: readonly TileIndex[]): Promise<void> {
    return this.run(
      this.tilesLoading,
      tiles.map((tile) => [tile.key, tile] as const),
      async () => {
        const contents = await this.reader?.readFileContents(tiles);
        const request = ReadRequest.create(true, false, false, 0);
        for (const [index, tile] of tiles.entries()) {
          // The cloud may have been closed meanwhile.
          if (!this.reader || !contents) return;
          const points = this.reader.readPoints(tile, request, contents[index]);
          await this.prepareTile?.(points);
          if (this.reader) this.addTile(tile, points);
        }
      },
    );
  }

  private addTile(tile: TileIndex, data: PointDataRaw): void {
    // A tile that was never drawn is no older than its points.
    tile.accessTime = ASystem.time();
    this.dataPool.set(tile.key, data);
    this.tilesLoaded.set(tile.key, tile);
    this.loadedDataSize = this.loadedDataSize.addInt(data.dataSize);
  }

  /** Loads some parts, which are on the list of those loading meanwhile. */
  private async run<T>(
    loading: StringMap<T>,
    parts: readonly (readonly [key: string, part: T])[],
    load: () => Promise<void>,
  ): Promise<void> {
    this.numLoads++;
    for (const [key, part] of parts) loading.set(key, part);
    try {
      await load();
    } catch (error) {
      if (this.reader) Logger.logWarning(logCategory, `Can't load a part of a point cloud: ${error}`);
      for (const [key] of parts)
        this.failures.set(key, { count: (this.failures.get(key)?.count ?? 0) + 1, time: ASystem.time() });
    } finally {
      this.numLoads--;
      for (const [key] of parts) loading.remove(key);
      if (this.reader) this.onDataLoaded?.();
    }
  }

  // Dropping

  /** Drops points that no frame has used for a while. Call it as often as you like, with the time of the frame. */
  doGarbageCollect(time: number): void {
    if (this.garbageCollectTime === 0) {
      this.garbageCollectTime = time;
      return;
    }
    if (time - this.garbageCollectTime < 60) return;
    this.garbageCollectTime = time;
    const oldest = time - DataManager.POINT_DATA_EXIRE_TIME;
    this.dropTiles(this.dataPool.valuesArray().filter(({ tileIndex }) => tileIndex.accessTime < oldest));
  }

  /** Drops the points that were not used for the longest time, until the others fit in. Those of the frame stay. */
  limitDataSize(frameTime: number): void {
    let excess = this.loadedDataSize.toNumber() - this.maxDataSize;
    if (excess <= 0) return;
    const unused = this.dataPool.valuesArray().filter(({ tileIndex }) => tileIndex.accessTime < frameTime);
    unused.sort((a, b) => a.tileIndex.accessTime - b.tileIndex.accessTime);
    const dropped: PointDataRaw[] = [];
    for (const data of unused) {
      if (excess <= 0) break;
      excess -= data.dataSize;
      dropped.push(data);
    }
    this.dropTiles(dropped);
  }

  private dropTiles(dropped: readonly PointDataRaw[]): void {
    for (const { tileIndex, dataSize } of dropped) {
      this.dataPool.remove(tileIndex.key);
      this.tilesLoaded.remove(tileIndex.key);
      this.loadedDataSize = this.loadedDataSize.subInt(dataSize);
    }
    if (dropped.length > 0) Logger.logInfo(logCategory, `Dropped the point data of ${dropped.length} tiles`);
  }

  close(): void {
    const { reader } = this;
    this.reader = undefined;
    this.spatialIndex = undefined;
    this.loadedDataSize = ALong.ZERO;
    for (const map of [this.dataPool, this.levelsLoading, this.levelsLoaded, this.blocksLoading]) map.clear();
    for (const map of [this.blocksLoaded, this.tilesLoading, this.tilesLoaded]) map.clear();
    reader?.close().catch((error: unknown) => Logger.logWarning(logCategory, `Can't close a point cloud: ${error}`));
  }
}

const getLevelKey = (level: Level) => `L${level.getIndex()}`;
