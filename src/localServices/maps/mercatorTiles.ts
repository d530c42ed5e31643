import { type PublicCall, ServiceError } from "#localServices/createRequestListener.ts";
import type { MapExtent } from "./drawMap.ts";

export const mercatorEdge = 20_037_508.342_789_244;

/** Returns what a tile of the square map covers. Row 0 lies in the north. */
export function getTileExtent(level: number, column: number, row: number): MapExtent {
  const size = (2 * mercatorEdge) / 2 ** level;
  const [left, top] = [column * size - mercatorEdge, mercatorEdge - row * size];
  return { crs: "EPSG:3857", left, top, right: left + size, bottom: top - size };
}

/** Reads the names "level", "column" and "row" of a path. */
export function readTile({ params }: PublicCall): { level: number; column: number; row: number } {
  const [level, column, row] = [params.level, params.column, params.row].map(Number);
  const isTile = [level, column, row].every((value) => Number.isInteger(value) && value >= 0);
  if (!isTile || level > 24 || Math.max(column, row) >= 2 ** level)
    throw new ServiceError(404, "NoTile", "There is no such tile");
  return { level, column, row };
}
