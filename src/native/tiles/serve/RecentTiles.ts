import type { GeneratedTile } from "./tileTasks.ts";

/** In bytes, for all open models together. */
const maxSize = 64 * 2 ** 20;

/** Tiles that were made lately: pages ask for a tile twice, to have it made and to get it. */
export class RecentTiles {
  /** The oldest first. */
  private readonly tiles = new Map<string, GeneratedTile>();
  private size = 0;

  get(key: string): GeneratedTile | undefined {
    const tile = this.tiles.get(key);
    if (tile) {
      this.tiles.delete(key);
      this.tiles.set(key, tile);
    }
    return tile;
  }

  set(key: string, tile: GeneratedTile): void {
    this.delete(key);
    this.tiles.set(key, tile);
    this.size += tile.content.length;
    for (const oldest of this.tiles.keys()) {
      if (this.size <= maxSize) break;
      this.delete(oldest);
    }
  }

  /** Forgets all tiles whose keys begin like this. */
  deleteAll(prefix: string): void {
    for (const key of this.tiles.keys()) if (key.startsWith(prefix)) this.delete(key);
  }

  private delete(key: string): void {
    this.size -= this.tiles.get(key)?.content.length ?? 0;
    this.tiles.delete(key);
  }
}
