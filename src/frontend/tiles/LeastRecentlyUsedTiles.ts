import type { IDisposable } from "#core/disposal/dispose.ts";
import { RenderMemoryStatistics } from "#frontend/render/RenderMemoryStatistics.ts";
import type { Tile } from "./Tile.ts";
import { TileUserIdSet } from "./TileUserSet.ts";

interface Entry {
  readonly tile: Tile;
  bytes: number;
  readonly users: TileUserIdSet;
}

/** The tiles that hold content, in the order of their last use, with the memory that they take. */
export class LeastRecentlyUsedTiles implements IDisposable {
  /** The tile that was unused for longest comes first. */
  private readonly entries = new Map<Tile, Entry>();
  private readonly tilesByUser = new Map<number, Set<Tile>>();
  /** Tiles that have been drawn since they were measured: graphics may take memory only then. */
  private readonly drawn = new Set<Entry>();
  private readonly statistics = new RenderMemoryStatistics();
  private _totalBytes = 0;

  get totalBytes(): number {
    return this._totalBytes;
  }

  get size(): number {
    return this.entries.size;
  }

  [Symbol.iterator](): Iterator<Tile> {
    return this.entries.keys();
  }

  /** Measures the content of a tile that has just been loaded. */
  add(tile: Tile): void {
    const entry = this.entries.get(tile) ?? { tile, bytes: 0, users: new TileUserIdSet() };
    this.entries.set(tile, entry);
    this.measure(entry);
  }

  /** Measures again what has been drawn meanwhile. */
  update(): void {
    for (const entry of this.drawn) {
      this.measure(entry);
      if (entry.users.isEmpty) this.drawn.delete(entry);
    }
  }

  /** How much memory these tiles take. */
  sumBytes(tiles: Iterable<Tile>): number {
    let sum = 0;
    for (const tile of tiles) sum += this.entries.get(tile)?.bytes ?? 0;
    return sum;
  }

  private measure(entry: Entry): void {
    this.statistics.clear();
    entry.tile.collectStatistics(this.statistics, false);
    this._totalBytes += this.statistics.totalBytes - entry.bytes;
    entry.bytes = this.statistics.totalBytes;
  }

  /** Forgets a tile whose content is gone. */
  drop(tile: Tile): void {
    const entry = this.entries.get(tile);
    if (!entry) return;
    this._totalBytes -= entry.bytes;
    this.entries.delete(tile);
    this.drawn.delete(entry);
    for (const user of entry.users) this.tilesByUser.get(user)?.delete(tile);
  }

  /** Notes that a user uses these tiles now. They are kept until `clearUser`. */
  markUsed(user: number, tiles: Iterable<Tile>): void {
    let used = this.tilesByUser.get(user);
    if (!used) {
      used = new Set();
      this.tilesByUser.set(user, used);
    }
    for (const tile of tiles) {
      const entry = this.entries.get(tile);
      if (!entry) continue;
      this.entries.delete(tile);
      this.entries.set(tile, entry);
      entry.users.add(user);
      this.drawn.add(entry);
      used.add(tile);
    }
  }

  /** Notes that a user uses none of its tiles any longer. */
  clearUser(user: number): void {
    for (const tile of this.tilesByUser.get(user) ?? []) this.entries.get(tile)?.users.drop(user);
    this.tilesByUser.delete(user);
  }

  /** Frees unused tiles, those unused for longest first, until no more than `maxBytes` are taken. */
  freeMemory(maxBytes: number): void {
    if (this._totalBytes <= maxBytes) return;
    for (const { tile, users } of this.entries.values()) {
      if (!users.isEmpty) continue;
      tile.freeMemory();
      this.drop(tile);
      if (this._totalBytes <= maxBytes) return;
    }
  }

  dispose(): void {
    this.entries.clear();
    this.tilesByUser.clear();
    this.drawn.clear();
    this._totalBytes = 0;
  }
}
