import { defaultTileScreenSize, minToleranceRatioMultiplier } from "#common/tile/childTiles.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import type { StreamContent } from "#native/tiles/bodies/Body.ts";
import { tileSideSlack } from "#native/tiles/shapes/cutShape.ts";
import type { SectionCut } from "#native/tiles/shapes/SectionCut.ts";
import type { Appearances } from "./Appearances.ts";
import type { RecordedElement } from "./RecordedPieces.ts";
import type { TileBuilderOptions } from "./TileBuilder.ts";
import type { TileElement } from "./TileElement.ts";

/** Elements of which a tile shows only a part. */
export interface Crowd {
  /** How far those lie apart that it has, in metres. */
  readonly spacing: number;
  /** See `measureClarity`. */
  readonly clarity: number;
}

/** What a tile is made of. */
export interface TileContents extends Omit<TileBuilderOptions, "isPlanar"> {
  /** In the tree's coordinates. */
  readonly range: Range3d;
  /** The largest first or in any other order; those that lie outside the range are left out. */
  readonly elements: Iterable<TileElement | RecordedElement>;
  readonly appearances: Appearances;
  /** The geometry that elements share. */
  findPart(part: string): StreamContent | undefined;
  readonly is2d: boolean;
  /** How many times as large as usual the tile is meant to be seen. */
  readonly multiplier: number;
  /** The size that all elements which were left out are smaller than; 0 when the tile has all of them. */
  readonly leftOutSize: number;
  /** Set when there were too many elements. */
  readonly crowd?: Crowd;
  /** Whether elements were left out that others hide. */
  readonly hidesSome?: boolean;
  readonly emptySubRangeMask: number;
  /**
   * Called when the elements have too many triangles, with the number of those that fit. Returns a tile with fewer ones that
   * are spread over all of it and represent the others; `undefined` if those have to wait for its children.
   */
  chooseFewer?(count: number): TileContents | undefined;
  /** How many times larger than a pixel the smallest detail is; 1 unless given. */
  readonly coarseness?: number;
  /** How far curves may be off, in metres, unless the size of the tile says it. */
  readonly tolerance?: number;
  /** Whether meshes keep all their facets, however small. */
  readonly disablePolyfaceDecimation?: boolean;
  /** How far bodies reach beyond themselves, in metres. */
  readonly expansion?: number;
  /** What opens the model. */
  readonly sectionCut?: SectionCut;
  /** Whether bodies aren't cut at the sides of tiles, since they have to be closed. */
  readonly hasWholeBodies?: boolean;
  /** Whether the tile was cancelled; checked between elements. */
  isCanceled?(): boolean;
}

/** One pixel of a tile in metres. */
export function computePixelSize(range: Range3d, multiplier: number, is2d: boolean): number {
  const diagonal = Math.hypot(range.xLength(), range.yLength(), is2d ? 0 : range.zLength());
  return diagonal / (defaultTileScreenSize * minToleranceRatioMultiplier * multiplier);
}

/** Where the side of a tile touches an element, only one of the neighbours shows it. */
export function meetsTile(element: Range3d, tile: Range3d): boolean {
  const meets = (low: number, high: number, tileLow: number, tileHigh: number) =>
    low < tileHigh - tileSideSlack && (high > tileLow + tileSideSlack || low >= tileLow - tileSideSlack);
  return (
    meets(element.low.x, element.high.x, tile.low.x, tile.high.x) &&
    meets(element.low.y, element.high.y, tile.low.y, tile.high.y) &&
    meets(element.low.z, element.high.z, tile.low.z, tile.high.z)
  );
}

/** The longest side of a box. */
export function measureSide({ low, high }: Range3d): number {
  return Math.max(high.x - low.x, high.y - low.y, high.z - low.z);
}
