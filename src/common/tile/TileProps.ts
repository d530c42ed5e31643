import type { GeometryStreamProps } from "#common/element/GeometryStreamProps.ts";
import type { GuidString } from "#core/ids/Guid.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { Range3dProps } from "#geometry/foundation/XYZProps.ts";
import type { TransformProps } from "#geometry/matrices/Transform.ts";

/** A tile of a model, before its content is known. */
export interface TileProps {
  readonly contentId: string;
  readonly range: Range3dProps;
  /** Around what the tile shows, when that is known to be less than `range`. */
  readonly contentRange?: Range3dProps;
  /** Up to how many pixels the tile is fine enough; 0 for a tile without content. */
  readonly maximumSize: number;
  readonly isLeaf?: boolean;
  /** How many times finer than the tree asks its curves are. */
  readonly sizeMultiplier?: number;
}

/** What the backend tells of the tree of a model's tiles. */
export interface VarnixTileTreeProps {
  readonly id: string;
  readonly rootTile: TileProps;
  /** From the tree's coordinates to the world's. */
  readonly location: TransformProps;
  /** The newest version of tiles that the backend makes: the major version in the upper 16 bits. */
  readonly formatVersion: number;
  /** The size in pixels up to which a tile is fine enough. */
  readonly tileScreenSize: number;
  /** Around all that the model holds. */
  readonly contentRange?: Range3dProps;
  /** Changes whenever the geometry of the model does. */
  readonly geometryGuid: GuidString;
  /** Changes whenever something else does that tiles show, such as the colour of a sub-category. */
  readonly contentIdQualifier?: string;
  readonly maxInitialTilesToSkip?: number;
  /** Where the tree has tiles, as the bytes of a `TreeOutline`. */
  readonly outline?: Uint8Array;
  /** Around the elements that each timeline of a render schedule moves. */
  readonly transformNodeRanges?: readonly (Range3dProps & { readonly id: number })[];
}

/** Which tile is asked for. */
export interface TileContentRequestProps {
  readonly treeId: string;
  readonly contentId: string;
  /** The tree's geometry GUID, with "_" and its qualifier when it has one. */
  readonly guid: string;
}

/** Tiles of one tree whose requests were cancelled. */
export interface TileTreeContentIds {
  readonly treeId: string;
  readonly contentIds: readonly string[];
}

/** What the page wants of one element, drawn apart from the tiles. */
export interface ElementGraphicsRequestProps {
  /** Names the request, to cancel it. */
  readonly id: string;
  readonly elementId: Id64String;
  /** How far curves may be off, as a power of ten of a metre. */
  readonly toleranceLog10: number;
  /** 1 for "non-indexed", 2 for "compact" edges. */
  readonly edgeType?: 0 | 1 | 2;
  readonly omitEdges?: boolean;
  readonly smoothPolyfaceEdges?: boolean;
  /** Whether positions are 16-bit numbers within the element's box instead of 32-bit floats. */
  readonly quantizePositions?: boolean;
  /** Whether positions count from the world's origin instead of the middle of the element. */
  readonly useAbsolutePositions?: boolean;
  /** Places the geometry in the world, from the coordinates of the element or the given geometry. */
  readonly location?: TransformProps;
  /** Geometry that isn't saved, in place of the element's own. */
  readonly geometry?: { readonly format: "json"; readonly data: GeometryStreamProps; readonly is2d?: boolean };
  readonly categoryId?: Id64String;
}
