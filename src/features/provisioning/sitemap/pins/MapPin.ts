import type { PhotoRecord, PinRecord } from "#clients/site/siteRecords.ts";

/** A form item or a photo on the map, with the layer that it belongs to. */
export type MapPin =
  | { readonly kind: "symbol"; readonly layerId: string; readonly record: PinRecord }
  | { readonly kind: "thumbnail"; readonly layerId: string; readonly record: PhotoRecord };
