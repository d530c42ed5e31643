import { AppServices } from "#frontend/AppServices.ts";
import type { RenderMemoryStatistics } from "#frontend/render/RenderMemoryStatistics.ts";
import type { Tile } from "#frontend/tiles/Tile.ts";
import type { Viewport } from "#frontend/viewport/Viewport.ts";

/** Adds the memory of the tiles that a view draws, and of those below them. Returns of how many trees they are. */
export function collectStatisticsForSelectedTiles(viewport: Viewport, stats: RenderMemoryStatistics): number {
  const selected = AppServices.tileAdmin.getTilesForUser(viewport)?.selected ?? new Set<Tile>();
  const trees = new Set<object>();
  for (const tile of selected) {
    trees.add(tile.tree);
    // Some trees draw tiles together with those below them, which count once.
    if (!hasAncestorIn(tile, selected)) tile.collectStatistics(stats);
  }
  return trees.size;
}

function hasAncestorIn({ parent }: Tile, tiles: ReadonlySet<Tile>): boolean {
  return parent !== undefined && (tiles.has(parent) || hasAncestorIn(parent, tiles));
}
