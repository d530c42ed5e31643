import { expect, test } from "vitest";
import type { RenderMemoryStatistics } from "#frontend/render/RenderMemoryStatistics.ts";
import { LeastRecentlyUsedTiles } from "./LeastRecentlyUsedTiles.ts";
import type { Tile } from "./Tile.ts";

test("memory is taken from tiles that nobody uses, those unused for longest first", () => {
  const freed: string[] = [];
  const createTile = (name: string) =>
    ({
      collectStatistics: (statistics: RenderMemoryStatistics) => statistics.addTexture(10),
      freeMemory: () => freed.push(name),
    }) as Partial<Tile> as Tile;
  const [a, b, c, d] = ["a", "b", "c", "d"].map(createTile);
  const tiles = new LeastRecentlyUsedTiles();
  for (const tile of [a, b, c, d]) tiles.add(tile);
  tiles.markUsed(1, [a]);
  tiles.clearUser(1);
  tiles.markUsed(2, [b]);
  tiles.freeMemory(20);
  expect([freed, tiles.totalBytes]).toEqual([["c", "d"], 20]);
  tiles.freeMemory(0);
  expect([freed, tiles.totalBytes]).toEqual([["c", "d", "a"], 10]);
});
