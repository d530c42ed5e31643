/*
 * Serves the feature layers as collections: a list of them, the description of each, its fields,
 * and its features page by page. The handlers look a collection up by the lower-case name of its
 * layer, which is also the id in the links, and fail with 404 if there is none. Layers hold Web
 * Mercator metres, so extents and vertices are converted to degrees on the way out, and a
 * requested box is compared in degrees.
 */
import { WebMercator } from "#common/geo/WebMercator.ts";
import { type PublicCall, type Routes, ServiceError } from "#localServices/createRequestListener.ts";
import { buildingPlace } from "./madeUpPlace.ts";
import { type FeatureLayer, featureLayers } from "./mapFeatures.ts";
import { getExtent } from "./queryFeatures.ts";

/**
 * A line feature may have several parts, hence MultiLineString. The parts of a polygon become its
 * rings.
 */
const geometryTypes = {
  esriGeometryPoint: "Point",
  esriGeometryPolyline: "MultiLineString",
  esriGeometryPolygon: "Polygon",
} as const;

const queryables = "http://www.opengis.net/def/rel/ogc/1.0/queryables";

/** The same features by the OGC API, as GeoJSON in pages. */
export function createOgcFeatureRoutes(origin: string): Routes<PublicCall> {
  const address = `${origin}/maps/ogc`;
  // The box has six numbers, the lower corner and then the upper one. Both have the height of the
  // building.
  const describe = ({ name, features }: FeatureLayer) => {
    const { xmin, ymin, xmax, ymax } = getExtent(features);
    const [west, east] = [xmin, xmax].map(WebMercator.getEPSG4326Lon);
    const [south, north] = [ymin, ymax].map(WebMercator.getEPSG4326Lat);
    const { height } = buildingPlace;
    const id = name.toLowerCase();
    return {
      id,
      title: name,
      itemType: "feature",
      extent: { spatial: { bbox: [[west, south, height, east, north, height]] } },
      links: [
        { rel: "items", type: "application/geo+json", href: `${address}/collections/${id}/items` },
        { rel: queryables, type: "application/schema+json", href: `${address}/collections/${id}/queryables` },
      ],
    };
  };
  // Only the layer's name is put in lower case, so an id with capitals finds nothing.
  const find = (id: string) => {
    const layer = featureLayers.find(({ name }) => name.toLowerCase() === id);
    if (!layer) throw new ServiceError(404, "NotFound", "There is no such collection");
    return layer;
  };
  return {
    "GET /maps/ogc": () => ({
      title: "Made-up place",
      links: [{ rel: "data", type: "application/json", href: `${address}/collections` }],
    }),
    "GET /maps/ogc/collections": () => ({ collections: featureLayers.map(describe) }),
    "GET /maps/ogc/collections/{id}": ({ params }) => describe(find(params.id)),
    "GET /maps/ogc/collections/{id}/queryables": ({ params }) => ({
      type: "object",
      properties: Object.fromEntries(
        find(params.id).fields.map(({ name, alias, type }) => [
          name,
          { title: alias, ...(type === "esriFieldTypeDate" && { type: "string", format: "date-time" }) },
        ]),
      ),
    }),
    "GET /maps/ogc/collections/{id}/items": ({ params, query, url }) => {
      const { features, geometryType, maxRecordCount } = find(params.id);
      const box = query.get("bbox")?.split(",").map(Number);
      // A feature is kept if its own box overlaps the requested one, even if just the edges touch.
      // Its exact shape isn't tested.
      const found = features.filter((feature) => {
        if (!box) return true;
        const { xmin, ymin, xmax, ymax } = getExtent([feature]);
        const [west, south, east, north] = box;
        return (
          WebMercator.getEPSG4326Lon(xmin) <= east &&
          WebMercator.getEPSG4326Lon(xmax) >= west &&
          WebMercator.getEPSG4326Lat(ymin) <= north &&
          WebMercator.getEPSG4326Lat(ymax) >= south
        );
      });
      const offset = query.getNumber("offset", 0);
      const limit = query.getNumber("limit", 10, 1, maxRecordCount);
      // A copy of the requested address, so the link to the next page keeps the box and the limit,
      // and only the offset changes.
      const next = new URL(url);
      next.searchParams.set("offset", String(offset + limit));
      // With 25 found and a limit of 10, offset 10 still has a next page, since 20 < 25, but
      // offset 20 has none.
      const hasMore = offset + limit < found.length;
      return {
        type: "FeatureCollection",
        numberMatched: found.length,
        links: hasMore ? [{ rel: "next", type: "application/geo+json", href: next.href }] : [],
        features: found.slice(offset, offset + limit).map(({ attributes: { OBJECTID, ...properties }, parts }) => {
          // The depth is part, vertex, coordinate, as GeoJSON wants it for lines and polygons. A
          // point has a single position, taken from the first vertex below.
          const lines = parts.map((part) =>
            part.map(([x, y]) => [WebMercator.getEPSG4326Lon(x), WebMercator.getEPSG4326Lat(y)]),
          );
          const coordinates = geometryType === "esriGeometryPoint" ? lines[0][0] : lines;
          return {
            type: "Feature",
            id: OBJECTID,
            properties,
            geometry: { type: geometryTypes[geometryType], coordinates },
          };
        }),
      };
    },
  };
}
