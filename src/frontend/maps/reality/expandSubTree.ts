import type { Transform } from "#geometry/matrices/Transform.ts";
import type { RealityDataSource } from "./RealityDataSource.ts";
import { expectTileset, getContentUrl, readTileTransform, type TilesetTileProps } from "./tilesetSchema.ts";

/** Returns the address of a file that a tileset names, relative to that of the outermost one. */
export function assembleUrl(prefix: string, url: string): string {
  // An address of its own needs nothing.
  if (/^(?:[a-z][a-z0-9+.-]*:|\/\/)/i.test(url)) return url;
  if (url.startsWith("/")) return url.slice(1);
  if (url.startsWith("./")) return prefix + url.slice(2);
  const segments = prefix.split("/").slice(0, -1);
  let rest = url;
  for (; rest.startsWith("../"); rest = rest.slice(3)) segments.pop();
  return segments.length > 0 ? `${segments.join("/")}/${rest}` : rest;
}

/** Makes the addresses of a tile and of all below it relative to another place. Changes them in place. */
export function addUrlPrefix(tile: TilesetTileProps, prefix: string): void {
  const { content, children = [] } = tile;
  if (content?.url !== undefined) content.url = assembleUrl(prefix, content.url);
  else if (content?.uri !== undefined) content.uri = assembleUrl(prefix, content.uri);
  for (const child of children) addUrlPrefix(child, prefix);
}

/** Returns the root of the tileset that a tile names as its content, in place of the tile; else the tile itself. */
export async function expandSubTree(rootTile: TilesetTileProps, source: RealityDataSource): Promise<TilesetTileProps> {
  const url = getContentUrl(rootTile);
  if (!url || source.getTileContentType(url) !== "tileset") return rootTile;
  const { root } = expectTileset(await source.getTileJson(url));
  // A signature may hold slashes.
  const path = url.replace(/[?#].*$/, "");
  if (path.lastIndexOf("/") > 0) addUrlPrefix(root, path.slice(0, path.lastIndexOf("/") + 1));
  const outer = readTileTransform(rootTile.transform);
  if (!outer) return root;
  const inner = readTileTransform(root.transform);
  return { ...root, transform: toColumns(inner ? outer.multiplyTransformTransform(inner) : outer) };
}

function toColumns({ matrix, origin }: Transform): number[] {
  const columns = [matrix.columnX(), matrix.columnY(), matrix.columnZ()];
  return [...columns.flatMap(({ x, y, z }) => [x, y, z, 0]), origin.x, origin.y, origin.z, 1];
}
