/*
 * Answers requests about the sites of projects and about places on the earth. Records of a site
 * pass through three helpers, which check the user's right to the project in the path and then
 * read, save or delete one named record in `Sites`; coordinate systems go the same way. Searches,
 * addresses and snapshots ask one shared `Places` instead. What a handler returns becomes the JSON
 * body, and `undefined` becomes a 204, except where the handler has sent a picture itself.
 */
import type { CoordinateDto, ProjectBoundaryDto } from "#clients/site/siteRecords.ts";
import { isRecord } from "#core/json/isRecord.ts";
import { type Call, type PublicCall, type Routes, readJson, ServiceError } from "./createRequestListener.ts";
import { drawSnapshot } from "./drawSnapshot.ts";
import { Places } from "./Places.ts";
import type { Rights } from "./Rights.ts";
import type { SiteRecordName, Sites } from "./Sites.ts";
import { readSitePicture } from "./sitePictures.ts";

/** The map service: what the maps of projects' sites show. The chosen coordinate systems of projects are beside it. */
export function createSiteRoutes(sites: Sites, rights: Rights): Routes {
  const places = new Places();
  // Relies on `expect` throwing when the right is missing, so that the record isn't reached.
  // Routes that return lists put a default in place of a record that isn't there.
  const read = ({ user, params }: Call, name: SiteRecordName) => {
    rights.expect(user, params.id, "daxels_read");
    return sites.read(params.id, name);
  };
  const save = ({ user, params }: Call, name: SiteRecordName, value: unknown) => {
    rights.expect(user, params.id, "daxels_modify");
    sites.save(params.id, name, value);
    // The client gets back what was saved, which for a boundary is the checked copy and not the
    // body it sent.
    return value;
  };
  const remove = ({ user, params }: Call, name: SiteRecordName) => {
    rights.expect(user, params.id, "daxels_modify");
    sites.delete(params.id, name);
  };
  return {
    "GET /map/daxels/{id}/boundary": (call) => read(call, "boundary"),
    "POST /map/daxels/{id}/boundary": async (call) =>
      save(call, "boundary", readBoundary(await readJson(call.request))),
    "DELETE /map/daxels/{id}/boundary": (call) => remove(call, "boundary"),
    "GET /map/daxels/{id}/layers": (call) => ({
      layers: read(call, "layers") ?? [{ type: "boundary", layerId: "projectboundary" }],
    }),
    "GET /map/daxels/{id}/layers/{layerId}/pins": (call) => ({
      pins: read(call, `pins/${call.params.layerId}`) ?? [],
    }),
    "GET /map/daxels/{id}/photos": (call) => ({ photos: read(call, "photos") ?? [] }),
    "GET /map/daxels/{id}/gis": (call) => ({ layers: read(call, "gis") ?? [] }),
    "GET /map/daxels/{id}/gis/data": (call) => read(call, "gis/data"),
    "GET /map/daxels/{id}/gis/options": (call) => read(call, "gis/options") ?? {},
    "GET /map/daxels/{id}/address": async ({ query }) => {
      // A missing coordinate becomes NaN and not 0, which would be a real place on the equator or
      // the prime meridian.
      const [longitude, latitude] = ["longitude", "latitude"].map((name) => Number(query.get(name) ?? Number.NaN));
      return { localName: (await places.findNearest({ longitude, latitude }))?.name ?? "" };
    },
    async "GET /map/daxels/{id}/snapshot"({ query, response }) {
      const place = { longitude: Number(query.get("longitude")), latitude: Number(query.get("latitude")) };
      // Also catches missing values, as `Number(undefined)` is NaN. It has to come before the
      // drawing, which would calculate with NaN.
      if (!isPlace(place)) throw new ServiceError(422, "InvalidPlace", "A place has longitude and latitude");
      // Numbers beyond a range are moved to its end, but anything other than plain digits gives
      // the default: a width of 5000 becomes 2000, one of "12.5" becomes 300.
      const options = {
        width: query.getNumber("width", 300, 1, 2000),
        height: query.getNumber("height", 200, 1, 2000),
        zoom: query.getNumber("zoom", 5, 0, 20),
        pinScale: query.getNumber("pinScale", 1, 0, 5),
      };
      const picture = await drawSnapshot(place, options, (low, high) => places.findBetween(low, high));
      // Once the headers are sent, the listener adds no answer of its own.
      response.writeHead(200, { "content-type": "image/svg+xml; charset=utf-8" }).end(picture);
    },
    "GET /map/places": async ({ query }) => ({ places: await places.search(query.get("$search") ?? "") }),
    // There are no photos of the earth on this machine.
    "POST /curated-content/google/map-tiles/2d": () => undefined,
    "GET /curated-content/google/places": async ({ query }) => {
      // The order matters, as the sides are passed on without names. One that isn't given becomes
      // NaN.
      const sides = ["west", "south", "east", "north"].map((name) => Number(query.get(name)));
      return { places: await places.searchAddresses(query.get("query") ?? "", sides) };
    },
    "GET /curated-content/google/places/{placeId}": async ({ params }) => {
      const place = await places.find(params.placeId);
      if (!place) throw new ServiceError(404, "PlaceNotFound", "There is no such place");
      return { location: place.location, viewport: getSurroundings(place.location) };
    },

    "GET /crs/{id}": (call) => read(call, "crs"),
    "PUT /crs/{id}": async (call) => save(call, "crs", await readJson(call.request)),
    "DELETE /crs/{id}": (call) => remove(call, "crs"),
  };
}

/** The pictures of pins and photos. They need no token, so that they can stand in a page. */
export function createSitePictureRoutes(): Routes<PublicCall> {
  return {
    "GET /map/images/{id}"({ response, params }) {
      const picture = readSitePicture(params.id);
      if (!picture) throw new ServiceError(404, "ImageNotFound", "There is no such picture");
      const headers = { "content-type": "image/svg+xml; charset=utf-8", "cache-control": "max-age=300" };
      response.writeHead(200, headers).end(picture);
    },
  };
}

/** What a map shows of a town: some ten kilometres. */
function getSurroundings({ longitude, latitude }: CoordinateDto) {
  // In degrees, to either side: 0.05 degrees of latitude are about 5.5 kilometres, so the box is
  // some 11 kilometres high.
  const north = 0.05;
  // Degrees of longitude get narrower away from the equator, so it takes more of them: at latitude
  // 60 the cosine is 0.5 and `east` is 0.1. The limit of 0.1 keeps `east` at 0.5 or less near the
  // poles, where the cosine goes to 0.
  const east = north / Math.max(Math.cos((latitude * Math.PI) / 180), 0.1);
  return {
    low: { longitude: longitude - east, latitude: latitude - north },
    high: { longitude: longitude + east, latitude: latitude + north },
  };
}

function readBoundary({ coordinates, boundingBox, center }: Readonly<Record<string, unknown>>): ProjectBoundaryDto {
  const isBox = isRecord(boundingBox) && isPlace(boundingBox.low) && isPlace(boundingBox.high);
  // `every` holds for an empty list, so a boundary without points is accepted.
  const isGood = Array.isArray(coordinates) && coordinates.every(isPlace);
  // The box and the centre are optional: `null` passes like a missing one, but one that is given
  // has to be complete.
  if (!isGood || (boundingBox && !isBox) || (center && !isPlace(center)))
    throw new ServiceError(422, "InvalidBoundary", "A boundary has coordinates, each with longitude and latitude", [
      { target: "coordinates", message: "Longitudes go from -180 to 180, latitudes from -90 to 90" },
    ]);
  // Picks the known fields, so whatever else the body held isn't stored.
  return { coordinates, boundingBox, center } as ProjectBoundaryDto;
}

function isPlace(value: unknown): value is CoordinateDto {
  const { longitude, latitude } = isRecord(value) ? value : {};
  // `??` makes `null` count as missing, since `Number(null)` is 0. NaN fails both comparisons and
  // is refused; 180 and 90 themselves pass.
  return Math.abs(Number(longitude ?? Number.NaN)) <= 180 && Math.abs(Number(latitude ?? Number.NaN)) <= 90;
}
