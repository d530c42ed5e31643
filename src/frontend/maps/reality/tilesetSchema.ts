import { isRecord } from "#core/json/isRecord.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";

/** What encloses a tile: an oriented box, a sphere, or an area on the earth with heights. */
export interface TileVolumeProps {
  readonly box?: readonly number[];
  readonly sphere?: readonly number[];
  /** West, south, east and north in radians; the lowest and the highest height in metres. */
  readonly region?: readonly number[];
}

export interface TileContentProps {
  url?: string;
  uri?: string;
  readonly boundingVolume?: TileVolumeProps;
}

/** A tile in the document of a tileset. */
export interface TilesetTileProps {
  readonly boundingVolume?: TileVolumeProps;
  readonly geometricError?: number;
  readonly refine?: string;
  /** Column by column, to the coordinates of the parent. */
  readonly transform?: readonly number[];
  readonly content?: TileContentProps;
  /** Several contents in one tile, and tiles that are described by a rule: neither can be shown. */
  readonly contents?: readonly unknown[];
  readonly implicitTiling?: object;
  readonly extensions?: Readonly<Record<string, unknown>>;
  readonly children?: readonly TilesetTileProps[];
  readonly QXMasterHeader?: { readonly IsTextured?: unknown };
  readonly QXPublisherInfo?: Readonly<Record<string, unknown>>;
}

export interface TilesetProps {
  readonly asset?: {
    readonly gltfUpAxis?: string;
    readonly extras?: { readonly maximumScreenSpaceError?: unknown };
  };
  readonly root: TilesetTileProps;
}

/** Throws for another kind of document. */
export function expectTileset(json: unknown): TilesetProps {
  if (isRecord(json) && isRecord(json.root)) return json as unknown as TilesetProps;
  throw new Error("A tileset has no root tile");
}

export function getContentUrl(tile: TilesetTileProps): string | undefined {
  // The address of implicit tiles is a pattern, not a file.
  return isImplicit(tile) ? undefined : (tile.content?.url ?? tile.content?.uri);
}

/** Whether a tile or one below it is described in a way that can't be shown. */
export function hasUnknownTiles(tile: TilesetTileProps): boolean {
  const tiles = [tile];
  for (let next = tiles.pop(); next; next = tiles.pop()) {
    const { contents = [], extensions, children = [] } = next;
    if (isImplicit(next) || contents.length > 0 || extensions?.["3DTILES_multiple_contents"]) return true;
    for (const child of children) tiles.push(child);
  }
  return false;
}

function isImplicit({ implicitTiling, extensions }: TilesetTileProps): boolean {
  return implicitTiling !== undefined || extensions?.["3DTILES_implicit_tiling"] !== undefined;
}

/** Reads the transform of a tile; `undefined` without one. */
export function readTileTransform(values: readonly number[] | undefined): Transform | undefined {
  if (values?.length !== 16 || !values.every(Number.isFinite)) return undefined;
  const [xx, yx, zx, , xy, yy, zy, , xz, yz, zz, , x, y, z] = values;
  return Transform.createOriginAndMatrix(
    Point3d.create(x, y, z),
    Matrix3d.createRowValues(xx, xy, xz, yx, yy, yz, zx, zy, zz),
  );
}
