import { appendQueryParams } from "#frontend/maps/imagery/appendQueryParams.ts";

/** What one request asks for. Other parameters belong to the address: some servers name the map by one. */
const requestParameters = new Set(
  (
    "service request version layers layer styles style format info_format transparent width height bbox crs srs " +
    "exceptions bgcolor tilematrixset tilematrix tilerow tilecol updatesequence"
  ).split(" "),
);

export const WmsUtilities = {
  /** Returns the address of a WMS or WMTS, without what a single request asks for. */
  getBaseUrl(url: string): string {
    const [address, query = ""] = url
      .trim()
      .replace(/#.*/, "")
      .split(/\?(.*)/s);
    const own = query.split("&").filter((part) => part && !requestParameters.has(part.split("=")[0].toLowerCase()));
    return own.length === 0 ? address : `${address}?${own.join("&")}`;
  },

  getCapabilitiesUrl(baseUrl: string, service: "WMS" | "WMTS"): string {
    return appendQueryParams(baseUrl, { request: "GetCapabilities", service });
  },

  /** Adds a query that is encoded already. */
  joinQuery(baseUrl: string, query: string): string {
    return `${baseUrl}${baseUrl.includes("?") ? "&" : "?"}${query}`;
  },
};
