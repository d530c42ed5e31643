import type { GeometryClass } from "#common/symbology/GeometryClass.ts";
import type { Id64String } from "#core/ids/Id64.ts";

/** What kind of geometry a pixel shows. */
export const PixelGeometryType = { Unknown: 0, None: 1, Surface: 2, Linear: 3, Edge: 4, Silhouette: 5 } as const;
export type PixelGeometryType = (typeof PixelGeometryType)[keyof typeof PixelGeometryType];

/** What a read of pixels collects. The values are bits. */
export const PixelSelector = { None: 0, Feature: 1, GeometryAndDistance: 4, All: 5 } as const;
export type PixelSelector = (typeof PixelSelector)[keyof typeof PixelSelector];

export const Pixel = { Selector: PixelSelector, GeometryType: PixelGeometryType } as const;

/** The element, and the part of it, that a pixel shows. */
export interface PixelFeature {
  readonly elementId: Id64String;
  readonly subCategoryId: Id64String;
  readonly geometryClass: GeometryClass;
}

/** What one pixel shows. */
export interface PixelData {
  /**
   * How near the geometry is: 1 at the front of the view frustum, towards 0 at its rear, linear in the distance.
   * 0 or less where nothing was drawn, or when the distance was not asked for.
   */
  readonly distanceFraction: number;
  readonly type: PixelGeometryType;
  /** Whether the geometry is planar; `undefined` where nothing was drawn. */
  readonly isPlanar?: boolean;
  readonly feature?: PixelFeature;
  /** The model that the feature belongs to. */
  readonly modelId?: Id64String;
  /** The connection that the geometry comes from, when it isn't the viewport's own. */
  readonly varnix?: object;
  /** The sheet's view attachment that the geometry belongs to. */
  readonly viewAttachmentId?: Id64String;
  readonly inSectionDrawingAttachment?: boolean;
  /** The tile that the geometry comes from, when the graphic names one. */
  readonly tileId?: string;
}

/** Pixels that were read from a target. Valid only while the receiver runs. */
export interface PixelBuffer {
  /** Returns what the pixel shows. Coordinates are device pixels of the whole view, `y` downwards. */
  getPixel(x: number, y: number): PixelData;
}

/** Gets the pixels that were read; `undefined` when none can be read. */
export type PixelReceiver = (pixels: PixelBuffer | undefined) => void;

/** Asks a target for pixels. */
export interface ReadPixelsArgs {
  /** In CSS pixels. */
  readonly rect: { readonly left: number; readonly top: number; readonly right: number; readonly bottom: number };
  readonly selector: PixelSelector;
  readonly receiver: PixelReceiver;
  /** True to look through geometry that tools can't locate. */
  readonly excludeNonLocatable?: boolean;
  /** Elements to look through. */
  readonly excludedElements?: Iterable<Id64String>;
}

/** A pixel where nothing was drawn. */
export const emptyPixel: PixelData = { distanceFraction: 0, type: PixelGeometryType.None };
