import type { PinRecord } from "#clients/site/siteRecords.ts";
import type { ThumbnailPinData } from "#features/provisioning/sitemap/model/ThumbnailPinData.ts";

/** What a pin represents: a form item, or a photo. */
export const PinType = { Symbol: "symbol", Thumbnail: "thumbnail" } as const;
export type PinType = (typeof PinType)[keyof typeof PinType];

/** A form item or a photo on the map, with the layer that it belongs to. */
export type MapPin =
  | { readonly kind: typeof PinType.Symbol; readonly layerId: string; readonly record: PinRecord }
  | { readonly kind: typeof PinType.Thumbnail; readonly layerId: string; readonly record: ThumbnailPinData };
