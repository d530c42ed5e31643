/*
 * Hands out the address and token of a terrain tileset, then its description and its tiles, which
 * are written for each request. A client starts at the endpoint, since the other two routes expect
 * the token it gives. The description and the tile route take their ranges from the same function,
 * so that tiles which are announced can also be fetched.
 */
import { type PublicCall, type Routes, ServiceError } from "#localServices/createRequestListener.ts";
import { buildingPlace } from "./madeUpPlace.ts";
import { sendBytes } from "./sendBytes.ts";
import { type Area, writeTerrainTile } from "./writeTerrainTile.ts";

/** Down to this level there is terrain everywhere. */
const worldLevel = 5;
const maxLevel = 16;
/** How far from the building there are finer levels, in degrees. */
const fineDistance = 0.3;
const accessToken = "terrain-token";

/**
 * The made-up ground as a terrain service has it: `/maps/terrain/v1/assets/1/endpoint` names the address and the token for
 * `layer.json` and the tiles. Those are counted from the south-west, two on level 0.
 */
export function createTerrainRoutes(origin: string): Routes<PublicCall> {
  // Throws instead of returning a result, so it has to come first in a handler.
  const expectToken = ({ request }: PublicCall) => {
    if (request.headers.authorization !== `Bearer ${accessToken}`)
      throw new ServiceError(401, "Unauthorized", "Ask the endpoint of the asset for a token");
  };
  return {
    "GET /maps/terrain/v1/assets/{id}/endpoint": ({ query }) => {
      if (!query.get("access_token")) throw new ServiceError(401, "InvalidCredentials", "A key is needed");
      return { type: "TERRAIN", url: `${origin}/maps/terrain/tiles/`, accessToken, attributions: [] };
    },
    "GET /maps/terrain/tiles/layer.json": (call) => {
      expectToken(call);
      return {
        tilejson: "2.1.0",
        format: "quantized-mesh-1.0",
        version: "1.0.0",
        scheme: "tms",
        projection: "EPSG:4326",
        tiles: ["{z}/{x}/{y}.terrain?v={version}"],
        extensions: ["octvertexnormals"],
        minzoom: 0,
        maxzoom: maxLevel,
        available: Array.from({ length: maxLevel + 1 }, (_, level) => [getAvailableTiles(level)]),
        attribution: "Made-up ground",
      };
    },
    "GET /maps/terrain/tiles/{level}/{column}/{row}.terrain": (call) => {
      expectToken(call);
      const [level, column, row] = [call.params.level, call.params.column, call.params.row].map(Number);
      const { startX, startY, endX, endY } = getAvailableTiles(level);
      // Written as a negation so that NaN, from a piece of the address that is no number, fails
      // the comparisons and ends in the 404 too.
      if (!(level <= maxLevel && column >= startX && column <= endX && row >= startY && row <= endY))
        throw new ServiceError(404, "NoTile", "There is no such tile");
      // Normals make a tile larger, so they are added only if the Accept header names the
      // extension.
      const withNormals = call.request.headers.accept?.includes("octvertexnormals") ?? false;
      const tile = writeTerrainTile(getTerrainTileArea(level, column, row), { withNormals });
      sendBytes(call.response, "application/vnd.quantized-mesh", tile);
    },
  };
}

/**
 * Level 0 has two tiles of 180 degrees side by side. On level 1 the size is 90, so column 1, row 0
 * reaches from -90 to 0 in longitude and from -90 to 0 in latitude.
 */
export function getTerrainTileArea(level: number, column: number, row: number): Area {
  const size = 180 / 2 ** level;
  const [west, south] = [column * size - 180, row * size - 90];
  return { west, south, east: west + size, north: south + size };
}

/** The columns and rows that there are on a level, both ends included. */
function getAvailableTiles(level: number) {
  // There are twice as many columns as rows: level 2 has rows 0 to 3 and columns 0 to 7.
  const rows = 2 ** level;
  if (level <= worldLevel) return { startX: 0, startY: 0, endX: 2 * rows - 1, endY: rows - 1 };
  // The inverse of getTerrainTileArea: on level 6, with 64 rows, longitude 11.5 gives 68.08 and so
  // column 68, whose west edge is 11.25.
  const toColumn = (longitude: number) => Math.floor(((longitude + 180) / 180) * rows);
  const toRow = (latitude: number) => Math.floor(((latitude + 90) / 180) * rows);
  return {
    startX: toColumn(buildingPlace.longitude - fineDistance),
    startY: toRow(buildingPlace.latitude - fineDistance),
    endX: toColumn(buildingPlace.longitude + fineDistance),
    endY: toRow(buildingPlace.latitude + fineDistance),
  };
}
