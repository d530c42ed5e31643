import type { MapCartoRectangle } from "#common/geo/MapCartoRectangle.ts";
import type { QuadId } from "#common/geo/QuadId.ts";
import type { ImageSource } from "#common/render/ImageSource.ts";

/**
 * What the pictures of a map layer come from: square ones that each cover a tile of the web-mercator map, which has one
 * tile at level 0 and row 0 in the north.
 */
export interface ImagerySource {
  /** The edge of a picture, in pixels. */
  readonly tileSize: number;
  readonly minimumZoomLevel: number;
  readonly maximumZoomLevel: number;
  /** Where there are pictures; everywhere when absent. */
  readonly cartoRange?: MapCartoRectangle | undefined;
  /** Resolves to `undefined` where there is no picture: a coarser one stands in. A bitmap is closed by the caller. */
  loadTile(row: number, column: number, zoomLevel: number): Promise<ImageSource | ImageBitmap | undefined>;
  /** For sources that know where they have pictures: resolves to those of the four tiles below that exist. */
  getChildIds?(parent: QuadId): Promise<readonly QuadId[]>;
  addAttributions?(cards: HTMLTableElement, viewport: object): Promise<void>;
}
