import { QuadId } from "#common/geo/QuadId.ts";
import { isRecord } from "#core/json/isRecord.ts";
import { Logger } from "#core/logging/Logger.ts";

/** Columns and rows that one request covers. */
const tileMapRequestSize = 32;

/**
 * Knows which tiles a service has. The requests of a level go one after another: the result of each may cover the next
 * ones too.
 */
export class ArcGISTileMap {
  readonly tileMapRequestSize: number = tileMapRequestSize;
  private readonly url: string;
  private readonly fetch: (url: string) => Promise<Response>;
  /** Keyed by content id. */
  private readonly tilesCache = new Map<string, boolean>();
  private readonly callQueues: Promise<unknown>[];

  /** `url` is that of the service. */
  constructor(url: string, fetch: (url: string) => Promise<Response>, levelCount = 24) {
    this.url = url;
    this.fetch = fetch;
    this.callQueues = Array.from({ length: levelCount }, () => Promise.resolve());
  }

  /**
   * Resolves to whether each tile exists. They must be of one level. When the service can't say, all count as existing,
   * and it is asked again the next time: without them the map would stay coarse for good.
   */
  async getChildrenAvailability(childIds: readonly QuadId[]): Promise<boolean[]> {
    if (childIds.length === 0) return [];
    const cached = this.getAvailableTilesFromCache(childIds);
    if (cached.allTilesFound) return cached.available;
    const level = childIds[0].level + 1;
    if (level >= this.callQueues.length) {
      Logger.logWarning(logCategory, `Skipped request queue for child level ${level}`);
      return this.getChildrenAvailabilityFromServer(childIds);
    }
    const request = this.callQueues[level].then(() => this.getChildrenAvailabilityFromServer(childIds));
    this.callQueues[level] = request;
    return request;
  }

  getAvailableTilesFromCache(tiles: readonly QuadId[]): { allTilesFound: boolean; available: boolean[] } {
    const known = tiles.map((tile) => this.tilesCache.get(QuadId.getContentId(tile)));
    return { allTilesFound: !known.includes(undefined), available: known.map((isAvailable) => isAvailable ?? false) };
  }

  async getChildrenAvailabilityFromServer(childIds: readonly QuadId[]): Promise<boolean[]> {
    try {
      // The request before may have answered it.
      for (const tile of this.collectTilesMissingFromCache(childIds))
        if (!this.tilesCache.has(QuadId.getContentId(tile))) await this.fetchAndReadTilemap(tile);
      return this.getAvailableTilesFromCache(childIds).available;
    } catch (error) {
      Logger.logError(logCategory, `Error while fetching tile map data : ${error}`);
      return childIds.map((tile) => this.tilesCache.get(QuadId.getContentId(tile)) ?? true);
    }
  }

  /** Whether a tile of a block isn't known yet. Both ends are included. */
  isCacheMissingTile(level: number, startRow: number, startColumn: number, endRow: number, endColumn: number): boolean {
    if (endRow <= startRow || endColumn <= startColumn) return false;
    for (let column = Math.max(0, startColumn); column <= endColumn; column++)
      for (let row = Math.max(0, startRow); row <= endRow; row++)
        if (!this.tilesCache.has(QuadId.getTileContentId(level, column, row))) return true;
    return false;
  }

  collectTilesMissingFromCache(missingQueryTiles: readonly QuadId[]): QuadId[] {
    return missingQueryTiles.filter((tile) => !this.tilesCache.has(QuadId.getContentId(tile)));
  }

  /** Asks for the block around a tile. */
  private async fetchAndReadTilemap({ level, column, row }: QuadId): Promise<void> {
    const size = Math.min(this.tileMapRequestSize, 2 ** level);
    const [left, top] = [column, row].map((index) => Math.floor(index / size) * size);
    const response = await this.fetch(`${this.url}/tilemap/${level}/${top}/${left}/${size}/${size}?f=json`);
    const json: unknown = response.status === 404 ? {} : await response.json();
    if (!response.ok && response.status !== 404) throw new Error(`The server answers with status ${response.status}`);
    const { data, location, error } = isRecord(json) ? json : {};
    // 422: no tile of the block exists.
    if (isRecord(error) && error.code !== 422 && error.code !== 404) throw new Error(String(error.message));
    const block = isRecord(location) ? location : { left, top, width: size, height: size };
    const values = Array.isArray(data) ? data : [];
    for (let y = 0; y < size; y++)
      for (let x = 0; x < size; x++) {
        // The service may return a smaller block.
        const [blockX, blockY] = [left + x - Number(block.left), top + y - Number(block.top)];
        const isInside = blockX >= 0 && blockX < Number(block.width) && blockY >= 0 && blockY < Number(block.height);
        const isAvailable =
          isInside && Boolean(values[values.length === 1 ? 0 : blockY * Number(block.width) + blockX]);
        this.tilesCache.set(QuadId.getTileContentId(level, left + x, top + y), isAvailable);
      }
  }
}

const logCategory = "daxeljs-frontend.ArcGISTileMap";
