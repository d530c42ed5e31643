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
  private readonly statistics = new RenderMemoryStatistics();
  private _totalBytes = 0;

  get totalBytes(): number {
    return this._totalBytes;
  }

  get size(): number {
    return this.entries.size;
  }

  /** Measures the content of a tile that has just been loaded. */
  add(tile: Tile): void {
    this.statistics.clear();
    tile.collectStatistics(this.statistics, false);
    const bytes = this.statistics.totalBytes;
    const entry = this.entries.get(tile);
    this._totalBytes += bytes - (entry?.bytes ?? 0);
    if (entry) entry.bytes = bytes;
    else this.entries.set(tile, { tile, bytes, users: new TileUserIdSet() });
  }

  /** Forgets a tile whose content is gone. */
  drop(tile: Tile): void {
    const entry = this.entries.get(tile);
    if (!entry) return;
    this._totalBytes -= entry.bytes;
    this.entries.delete(tile);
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
      used.add(tile);
    }
  }

  /** Notes that a user uses none of its tiles any longer. */
  clearUser(user: number): void {
    for (const tile of this.tilesByUser.get(user) ?? []) this.entries.get(tile)?.users.drop(user);
    this.tilesByUser.delete(user);
  }

  /** Frees tiles that nobody uses, those unused for longest first, until no more than `maxBytes` are taken. */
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
    this._totalBytes = 0;
  }
}
