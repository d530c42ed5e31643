/** The kinds of map services that people can add by address. */
export const layerFormatIds = ["WMS", "WMTS", "ArcGIS", "ArcGISFeature", "OgcApiFeatures", "TileURL"] as const;
export type LayerFormatId = (typeof layerFormatIds)[number];

const signs: readonly (readonly [sign: RegExp, formatId: LayerFormatId])[] = [
  [/\{(level|z)\}/i, "TileURL"],
  [/\/FeatureServer\b/i, "ArcGISFeature"],
  // These services can also speak as a WMS or WMTS, at addresses below their own.
  [/\/(MapServer|ImageServer)\b(?!\/WM)/i, "ArcGIS"],
  [/wmts/i, "WMTS"],
  [/wms/i, "WMS"],
  [/\/collections\b|ogc/i, "OgcApiFeatures"],
];

/** Returns the kind of service that an address looks like. */
export function guessLayerFormat(address: string): LayerFormatId | undefined {
  return signs.find(([sign]) => sign.test(address))?.[1];
}

/** Returns the address of a service, and the id of the one layer of it that the address as people copy it names. */
export function readServiceAddress(address: string): { readonly url: string; readonly layerId?: number } {
  const [, url, layerId] = /^([^?#]*\/(?:Feature|Map)Server)(?:\/(\d+))?\/?(?:[?#].*)?$/i.exec(address) ?? [];
  if (url === undefined) return { url: toUrlTemplate(address) };
  return layerId === undefined ? { url } : { url, layerId: Number(layerId) };
}

/**
 * Returns an address with the names that our tiles go by, for one with the shorter names that others use. Of servers with
 * several hosts it takes the first, and of tiles in several sizes the usual ones.
 */
function toUrlTemplate(address: string): string {
  return address
    .replaceAll("{z}", "{level}")
    .replaceAll("{x}", "{column}")
    .replaceAll("{y}", "{row}")
    .replaceAll("{s}", "a")
    .replaceAll("{r}", "");
}

/** Names a layer after the last telling part of its address. */
export function suggestLayerName(address: string): string {
  const url = URL.parse(toUrlTemplate(address));
  if (!url) return "";
  const parts = url.pathname.split("/").map(decode);
  const isTelling = (part: string) =>
    part !== "" && !/[{}]|^\d+$|^(wmt?s|rest|services|ows|.*Server)$|\.\w+$/i.test(part);
  return parts.findLast(isTelling) ?? url.host;
}

/** Returns a part of an address as people read it, or as it is while somebody still types it. */
function decode(part: string): string {
  try {
    return decodeURIComponent(part);
  } catch {
    return part;
  }
}
