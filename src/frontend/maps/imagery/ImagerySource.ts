import type { Cartographic } from "#common/geo/Cartographic.ts";
import type { MapCartoRectangle } from "#common/geo/MapCartoRectangle.ts";
import type { QuadId } from "#common/geo/QuadId.ts";
import type { ImageSource } from "#common/render/ImageSource.ts";
import type { MapFeatureInfoOptions, MapLayerFeatureInfo } from "#frontend/view/mapServices.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";

export interface ImageryFeatureInfoOptions extends MapFeatureInfoOptions {
  /** Takes places to the coordinates of the model. Without it features come without their geometry. */
  readonly toSpatial?: (place: Cartographic) => Point3d;
}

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
  /**
   * Asks the server what it has: call it before all others, which the values above are only right after. Rejects when the
   * server can't answer now: call it again later.
   */
  initialize?(): Promise<void>;
  /**
   * Resolves to `undefined` where there is no picture: a coarser one stands in. Rejects when the server can't answer now:
   * ask again later. A bitmap is closed by the caller.
   */
  loadTile(row: number, column: number, zoomLevel: number): Promise<ImageSource | ImageBitmap | undefined>;
  /** For sources that know where they have pictures: resolves to those of the four tiles below that exist. */
  getChildIds?(parent: QuadId): Promise<readonly QuadId[]>;
  /** Adds what is known of a place to the texts of a tooltip. A text may be markup, which is safe to show. */
  getToolTip?(strings: string[], quad: QuadId, place: Cartographic): Promise<void>;
  /** Whether `getFeatureInfo` may find something. */
  readonly supportsMapFeatureInfo?: boolean;
  /** Adds what the layer knows of a place in a tile. */
  getFeatureInfo?(
    found: MapLayerFeatureInfo[],
    quad: QuadId,
    place: Cartographic,
    options?: ImageryFeatureInfoOptions,
  ): Promise<void>;
  /** `tiles` are those whose pictures the viewport shows. */
  addAttributions?(cards: HTMLTableElement, viewport: object, tiles?: readonly QuadId[]): Promise<void>;
}
