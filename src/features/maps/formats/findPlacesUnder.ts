import type { ArcGisExtent } from "#features/maps/readers/ArcGisFeatureResponse.ts";
import type { AnyEsriSymbol } from "#features/maps/symbols/EsriSymbol.ts";

/**
 * Returns where the features lie that people mean with a click: as near to it as `tolerance`, or with a symbol that
 * covers it, as the head of a pin does, whose feature is at its tip. Where symbols differ, what all of them cover counts.
 * Positions are in metres of EPSG:3857, `tolerance` in pixels, each `pixelSize` metres wide.
 */
export function findPlacesUnder(
  { x, y }: { readonly x: number; readonly y: number },
  symbols: readonly AnyEsriSymbol[],
  tolerance: number,
  pixelSize: number,
): ArcGisExtent {
  const boxes = symbols.map(getPlaces);
  const west = Math.min(-tolerance, Math.max(...boxes.map(({ xmin }) => xmin)));
  const east = Math.max(tolerance, Math.min(...boxes.map(({ xmax }) => xmax)));
  const south = Math.min(-tolerance, Math.max(...boxes.map(({ ymin }) => ymin)));
  const north = Math.max(tolerance, Math.min(...boxes.map(({ ymax }) => ymax)));
  return {
    xmin: x + west * pixelSize,
    xmax: x + east * pixelSize,
    ymin: y + south * pixelSize,
    ymax: y + north * pixelSize,
  };
}

/** Returns where the point of a symbol may be that covers a pixel, in pixels from there to the east and to the north. */
function getPlaces(symbol: AnyEsriSymbol): ArcGisExtent {
  if (symbol.type !== "esriSMS" && symbol.type !== "esriPMS") return { xmin: 0, xmax: 0, ymin: 0, ymax: 0 };
  const { xoffset, yoffset } = symbol;
  const width = symbol.type === "esriSMS" ? symbol.size : symbol.width || symbol.image.naturalWidth;
  const height = symbol.type === "esriSMS" ? symbol.size : symbol.height || symbol.image.naturalHeight;
  return {
    xmin: -xoffset - width / 2,
    xmax: -xoffset + width / 2,
    ymin: -yoffset - height / 2,
    ymax: -yoffset + height / 2,
  };
}
