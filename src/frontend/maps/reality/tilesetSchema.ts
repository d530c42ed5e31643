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

export function getContentUrl({ content }: TilesetTileProps): string | undefined {
  return content?.url ?? content?.uri;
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
