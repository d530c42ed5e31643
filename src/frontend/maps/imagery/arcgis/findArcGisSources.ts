/*
 * Collects map layer sources from three kinds of catalogue: a national map's service list, the
 * folders of an ArcGIS server and the search of a portal. Each exported function fetches through
 * `getJson` and passes what it finds to `createSource`, which drops incomplete entries. Requests
 * run one after another, and one that fails rejects the whole listing, including what was already
 * gathered.
 */
import type { MapCartoRectangle } from "#common/geo/MapCartoRectangle.ts";
import { isRecord } from "#core/json/isRecord.ts";
import { appendQueryParams } from "#frontend/maps/imagery/appendQueryParams.ts";
import { MapLayerSource } from "#frontend/maps/imagery/MapLayerSource.ts";
import { readJsonList } from "#frontend/maps/imagery/readJsonList.ts";
import { requestDocument } from "#frontend/maps/imagery/requestDocument.ts";
import { ArcGisUtilities } from "./ArcGisUtilities.ts";

const mapServers = ["MapServer", "ImageServer"];
/** Folders lie no deeper; a server that lists itself would never end. */
const maxFolderDepth = 8;
const pageSize = 100;
const portalQuery = '(group:9d1199a521334e77a7d15abbc29f8144) AND (type:"Map Service")';

/** Lists the services of a national map. `url` is that of its access API. */
export async function getNationalMapSources(url: string): Promise<MapLayerSource[]> {
  // The path starts with a slash, so it replaces the path of `url`; only the origin is kept.
  const services = await getJson(new URL("/tnmaccess/api/getMapServiceList", url).href);
  return readJsonList(services).flatMap((service) => {
    const { wmsUrl, serviceType, displayName, serviceLink } = service;
    // This drops ArcGIS entries too, although their source is made from `serviceLink`.
    if (typeof wmsUrl !== "string" || wmsUrl === "") return [];
    if (serviceType === "ArcGIS") return createSource(displayName, serviceLink, "ArcGIS");
    // Cuts what follows the last `/wms`: in `a/b/wms?x=1` it is found at 3, and the first 7
    // characters, `a/b/wms`, remain.
    const end = wmsUrl.lastIndexOf("/wms");
    return createSource(displayName, end > 0 ? wmsUrl.slice(0, end + 4) : wmsUrl, "WMS");
  });
}

/** Lists the services of an ArcGIS server and of its folders. */
export async function getServiceDirectorySources(url: string, baseUrl = url): Promise<MapLayerSource[]> {
  return listFolder(url, baseUrl, 0);
}

/** Searches a portal for services of a part of the earth. `url` is that of its search. */
export async function getSourcesFromQuery(range: MapCartoRectangle, url: string): Promise<MapLayerSource[]> {
  const sources: MapLayerSource[] = [];
  // Results count from 1, so 0 is free to end the loop. A `nextStart` of 101 after 1 goes on; -1
  // or a missing one stops.
  for (let start = 1; start > 0; ) {
    const page = await getJson(
      appendQueryParams(url, {
        f: "json",
        q: portalQuery,
        bbox: ArcGisUtilities.getBBoxString(range),
        sortOrder: "desc",
        start: String(start),
        num: String(pageSize),
      }),
    );
    if (!isRecord(page)) break;
    for (const result of readJsonList(page.results)) {
      const { name, title, url: address } = result;
      // An empty or missing name falls back to the title.
      sources.push(...createSource(name || title, address, "ArcGIS"));
    }
    // A server that names the same page again would never end.
    start = typeof page.nextStart === "number" && page.nextStart > start ? page.nextStart : 0;
  }
  return sources;
}

async function listFolder(url: string, baseUrl: string, depth: number): Promise<MapLayerSource[]> {
  const json = await getJson(appendQueryParams(url, { f: "json" }));
  if (!isRecord(json)) return [];
  const sources: MapLayerSource[] = [];
  // The root has depth 0, so folders at depth 8 are still read, but not their subfolders.
  const folders = Array.isArray(json.folders) && depth < maxFolderDepth ? json.folders : [];
  for (const folder of folders) sources.push(...(await listFolder(`${url}/${folder}`, baseUrl, depth + 1)));
  for (const service of readJsonList(json.services)) {
    const { name, type } = service;
    // The name is appended to `baseUrl`, not to the folder's `url`, because ArcGIS puts the folder
    // into the name of a service.
    if (mapServers.includes(String(type))) sources.push(...createSource(name, `${baseUrl}/${name}/${type}`, "ArcGIS"));
  }
  return sources;
}

async function getJson(url: string): Promise<unknown> {
  const text = await (await requestDocument(url)).text();
  // An empty body would make `JSON.parse` throw; other text that isn't JSON still does.
  return text === "" ? undefined : JSON.parse(text);
}

/**
 * Returns a list of one source or none, so that callers can spread or flatten it without a check.
 */
function createSource(name: unknown, url: unknown, formatId: string): MapLayerSource[] {
  const isComplete = typeof name === "string" && typeof url === "string";
  const source = isComplete ? MapLayerSource.fromJSON({ name, url, formatId }) : undefined;
  return source ? [source] : [];
}
