import { AppServices } from "#frontend/AppServices.ts";
import type { Tile } from "#frontend/tiles/Tile.ts";
import type { TileUser } from "#frontend/tiles/TileUser.ts";

/** Counts in how many of the tiles that a viewport shows each copyright stands, in the order in which they come. */
export function getCopyrights(viewport: TileUser): Map<string, number> {
  const counts = new Map<string, number>();
  for (const tile of AppServices.tileAdmin.getTilesForUser(viewport)?.selected ?? []) {
    const { copyright } = tile as Tile & { readonly copyright?: string };
    for (const text of copyright?.split(";") ?? []) counts.set(text, (counts.get(text) ?? 0) + 1);
  }
  return counts;
}
