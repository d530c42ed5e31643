/*
 * Answers ArcGIS REST requests for tiles, drawn pictures and features. A single wildcard route
 * cuts the address into pieces, asks for a token where the folder needs one, and hands the
 * remaining pieces to the function that answers for the service. Such a function either returns an
 * object as the answer, or writes bytes to the response itself and returns undefined. The routes
 * that issue tokens and the check of them share one store, and coordinates are Web Mercator metres
 * throughout.
 */
import { type PublicCall, type Routes, ServiceError } from "#localServices/createRequestListener.ts";
import { ArcGisTokens } from "./ArcGisTokens.ts";
import { drawMap, type MapExtent, toPixel } from "./drawMap.ts";
import { buildingPlace, marks } from "./madeUpPlace.ts";
import { type FeatureLayer, featureLayers } from "./mapFeatures.ts";
import { getTileExtent, mercatorEdge, readTile } from "./mercatorTiles.ts";
import { getExtent, quantize, queryFeatures } from "./queryFeatures.ts";
import { sendBytes } from "./sendBytes.ts";
import { writeFeaturesPbf } from "./writeFeaturesPbf.ts";

/**
 * Both numbers mean Web Mercator: the first is Esri's own, the second that of EPSG. Clients may
 * compare either.
 */
const system = { wkid: 102_100, latestWkid: 3857 };
const maxLevel = 19;
/** Down to this level there are tiles everywhere, below only around the building. */
const worldLevel = 12;

/**
 * An ArcGIS server: "World" has ready tiles, "Drawn" draws each picture, "Marks" has features. The same stand in the
 * folder "Secured" for those who have a token.
 */
export function createArcGisRoutes(origin: string): Routes<PublicCall> {
  // One store for each set of routes: a token made by the routes below is known to the check in
  // the services route because both use this object.
  const tokens = new ArcGisTokens();
  // The routes are created under this path and the info document announces it, so both must use
  // the same value.
  const tokenPath = "/maps/arcgis/sharing/rest";
  return {
    ...tokens.createRoutes(tokenPath),
    "GET /maps/arcgis/rest/info": () => ({
      currentVersion: 11.3,
      authInfo: { isTokenBasedSecurity: true, tokenServicesUrl: `${origin}${tokenPath}/generateToken` },
    }),
    "GET /maps/arcgis/rest/services/*": (call) => {
      // The five skipped pieces are the empty one before the first slash, then maps, arcgis, rest
      // and services. Decoding comes after the split, so that an encoded slash stays within its
      // piece.
      const [, , , , , ...path] = call.url.pathname.split("/").map(decodeURIComponent);
      const isSecured = path[0] === "Secured";
      if (isSecured) path.shift();
      // The list comes before the check, so a client can see what is in the secured folder without
      // a token. Its name was taken off the path above, hence both folders are empty paths here.
      if (path.length === 0) return listServices(isSecured);
      // This service reports failures with status 200, and their code inside.
      const token = call.query.get("token");
      // A token that was sent but doesn't hold gives 498, a missing or empty one 499. Clients tell
      // by this whether to renew a token or to ask for a sign-in.
      if (isSecured && !tokens.isValid(token, call.request.headers.referer))
        return { error: { code: token ? 498 : 499, message: token ? "Invalid Token" : "Token Required", details: [] } };
      const [name, type, ...rest] = path;
      if (name === "World" && type === "MapServer") return answerTiles(call, rest);
      if (name === "Drawn" && type === "MapServer") return answerDrawnMap(call, rest);
      if (name === "Marks" && type === "FeatureServer") return answerFeatures(call, rest);
      // Also reached when the name is right but the type is not, as in World/FeatureServer.
      throw new ServiceError(404, "NotFound", "There is no such service");
    },
  };
}

function listServices(isSecured: boolean) {
  const prefix = isSecured ? "Secured/" : "";
  return {
    currentVersion: 11.3,
    folders: isSecured ? [] : ["Secured"],
    services: [
      { name: `${prefix}World`, type: "MapServer" },
      { name: `${prefix}Drawn`, type: "MapServer" },
      { name: `${prefix}Marks`, type: "FeatureServer" },
    ],
  };
}

/**
 * Without an operation this describes the tile scheme; otherwise the pieces are level, row,
 * column, and for the tile map also width and height.
 */
function answerTiles(call: PublicCall, path: readonly string[]): unknown {
  const [operation, level, row, column, width, height] = path;
  if (operation === undefined)
    return {
      mapName: "World",
      capabilities: "Map,Tilemap",
      singleFusedMapCache: true,
      copyrightText: "Made-up place",
      layers: [{ id: 0, name: "Marks", parentLayerId: -1, defaultVisibility: true, subLayerIds: null }],
      tileInfo: {
        rows: 256,
        cols: 256,
        format: "PNG32",
        origin: { x: -mercatorEdge, y: mercatorEdge },
        spatialReference: system,
        lods: Array.from({ length: maxLevel + 1 }, (_, index) => ({
          level: index,
          resolution: (2 * mercatorEdge) / 256 / 2 ** index,
          scale: 591_657_527.591_555 / 2 ** index,
        })),
      },
      fullExtent: getWorld(),
      initialExtent: getWorld(),
    };
  if (operation === "tile") {
    // ArcGIS puts the row before the column, while hasTile and getTileExtent take the column
    // first. Mixing them up would give tiles of another place.
    const tile = readTile({ ...call, params: { level, row, column } });
    if (!hasTile(tile.level, tile.column, tile.row)) throw new ServiceError(404, "NoTile", "There is no such tile");
    const extent = getTileExtent(tile.level, tile.column, tile.row);
    sendBytes(call.response, "image/png", drawMap(extent, { label: `${level}/${column}/${row}` }));
    return undefined;
  }
  if (operation !== "tilemap") throw new ServiceError(400, "InvalidOperation", "Ask for tiles, or the tile map");
  // The block's left edge is a column and its top a row, so the two change places here. The flags
  // then run row by row: with 8 columns, index 10 stands for column left + 2 in row top + 1.
  const [left, top, columns, rows] = [column, row, width, height].map(Number);
  const data = Array.from({ length: columns * rows }, (_, i) =>
    Number(hasTile(Number(level), left + (i % columns), top + Math.floor(i / columns))),
  );
  return { adjusted: false, location: { left, top, width: columns, height: rows }, data };
}

function hasTile(level: number, column: number, row: number): boolean {
  if (level <= worldLevel) return true;
  if (level > maxLevel) return false;
  // In a picture of one by one pixel, a position is counted in tiles from this tile's upper left
  // corner: 0.5 is its middle, and 3.5 lies three tiles further.
  const { x, y } = toPixel(getTileExtent(level, column, row), buildingPlace, 1, 1);
  // Up to two tiles away on the coarsest of these levels, and as many metres on the finer ones.
  const reach = 2 * 2 ** (level - worldLevel - 1);
  // The reach is 2 tiles on level 13 and 128 on level 19. Tiles halve in size with each level, so
  // the area covered stays about the same.
  return Math.abs(x - 0.5) < reach && Math.abs(y - 0.5) < reach;
}

function answerDrawnMap({ query, response }: PublicCall, [operation]: readonly string[]): unknown {
  // The position in this list is the layer's id: the description, the layers parameter and the
  // results of identify all count by it. A new kind belongs at the end, or the ids change.
  const kinds = ["corner", "tree", "well"] as const;
  if (operation === undefined)
    return {
      mapName: "Drawn",
      capabilities: "Map,Query,Data",
      singleFusedMapCache: false,
      maxScale: 0,
      minScale: 0,
      layers: kinds.map((kind, id) => ({
        id,
        name: kind,
        parentLayerId: -1,
        defaultVisibility: true,
        subLayerIds: null,
      })),
      fullExtent: getWorld(),
    };
  // The list follows a colon: "show:0,2" leaves "0,2", which selects corners and wells. Without a
  // colon, or with nothing after it, all kinds are wanted.
  const ids = (query.get("layers") ?? "").split(":").at(1) ?? "";
  const wanted = ids === "" ? kinds : kinds.filter((_, id) => ids.split(",").includes(String(id)));
  if (operation === "export") {
    const [width, height] = (query.get("size") ?? "256,256").split(",").map(Number);
    const isTransparent = query.get("transparent") === "true";
    const picture = drawMap(toExtent(query.get("bbox")), { width, height, isTransparent, kinds: wanted });
    sendBytes(response, "image/png", picture);
    return undefined;
  }
  if (operation !== "identify")
    throw new ServiceError(400, "InvalidOperation", "Ask for a picture, or what is at a place");
  // Without a geometry, x and y are undefined, the distances below become NaN and no mark is
  // found.
  const { x, y } = JSON.parse(query.get("geometry") ?? "{}") as { x: number; y: number };
  const extent = toExtent(query.get("mapextent"));
  const [width, height] = (query.get("imagedisplay") ?? "").split(",").map(Number);
  // The click is converted to pixels of the client's picture, because the tolerance is in pixels
  // too. Rows count downwards from the top: in a picture 400 wide that spans 100 m, a click 25 m
  // from the left is at 100.
  const clicked = {
    x: ((x - extent.left) / (extent.right - extent.left)) * width,
    y: ((extent.top - y) / (extent.top - extent.bottom)) * height,
  };
  // Two pixels are added to the tolerance, so with the default of 1 a mark is found up to 3 pixels
  // away.
  const found = marks.filter((mark) => {
    const pixel = toPixel(extent, mark, width, height);
    return (
      wanted.includes(mark.kind) &&
      Math.hypot(pixel.x - clicked.x, pixel.y - clicked.y) <= query.getNumber("tolerance", 1) + 2
    );
  });
  return {
    results: found.map(({ name, kind, id }) => ({
      layerId: kinds.indexOf(kind),
      layerName: kind,
      displayFieldName: "name",
      value: name,
      attributes: { OBJECTID: String(id), name, kind },
      geometryType: "esriGeometryPoint",
      geometry: { x, y, spatialReference: system },
    })),
  };
}

function answerFeatures({ query, response }: PublicCall, [layerId, operation]: readonly string[]): unknown {
  const capabilities = "Query";
  if (layerId === undefined)
    return {
      capabilities,
      supportedQueryFormats: "JSON, PBF",
      maxRecordCount: 1000,
      spatialReference: system,
      layers: featureLayers.map(({ name, geometryType }, id) => ({
        id,
        name,
        geometryType,
        parentLayerId: -1,
        defaultVisibility: true,
        subLayerIds: null,
      })),
    };
  // A layer's id is its index in featureLayers, as in the list above. Text that is no number
  // becomes NaN, finds nothing and leads to the 404.
  const layer = featureLayers[Number(layerId)];
  if (!layer) throw new ServiceError(404, "NotFound", "There is no such layer");
  if (operation === undefined) return describeLayer(layer, Number(layerId));
  if (operation !== "query") throw new ServiceError(400, "InvalidOperation", "Ask for the layer, or query it");
  const answer = queryFeatures(layer, query);
  // Decided before the format, so a request for the extent gets an object even if it asks for PBF.
  if (query.get("returnextentonly") === "true")
    return { extent: { ...getExtent(answer.features), spatialReference: system } };
  if (query.get("f")?.toLowerCase() === "pbf") {
    sendBytes(response, "application/x-protobuf", writeFeaturesPbf(layer, answer));
    return undefined;
  }
  // Set when coordinates are to be sent as whole steps of a grid. The transform then tells the
  // client the size of a step and the corner from which to count, without which the numbers mean
  // nothing.
  const { quantization } = answer;
  return {
    objectIdFieldName: "OBJECTID",
    geometryType: layer.geometryType,
    spatialReference: system,
    fields: layer.fields,
    ...(answer.exceededTransferLimit && { exceededTransferLimit: true }),
    ...(quantization && {
      transform: {
        originPosition: "upperLeft",
        scale: [quantization.tolerance, quantization.tolerance],
        translate: [quantization.left, quantization.top],
      },
    }),
    features: answer.features.map((feature) => {
      // Quantized parts are flat lists, but JSON needs pairs: [5, 7, 1, 2] becomes [[5, 7], [1,
      // 2]]. Unquantized parts have that form already.
      const parts = quantization
        ? quantize(feature, quantization).map((part) =>
            Array.from({ length: part.length / 2 }, (_, i) => [part[2 * i], part[2 * i + 1]]),
          )
        : feature.parts;
      return { attributes: feature.attributes, geometry: toGeometry(layer.geometryType, parts) };
    }),
  };
}

function describeLayer({ name, geometryType, fields, renderer, maxRecordCount, features }: FeatureLayer, id: number) {
  return {
    id,
    name,
    type: "Feature Layer",
    geometryType,
    displayField: fields.some((field) => field.name === "name") ? "name" : "OBJECTID",
    objectIdField: "OBJECTID",
    fields,
    capabilities: "Query",
    supportedQueryFormats: "JSON, PBF",
    supportsCoordinatesQuantization: true,
    maxRecordCount,
    minScale: 0,
    maxScale: 0,
    extent: { ...getExtent(features), spatialReference: system },
    drawingInfo: { renderer, transparency: 0 },
  };
}

/**
 * Parts are nested as part, vertex, coordinate. A point is the first vertex of its first part, so
 * it needs at least one; lines and polygons pass their parts on whole.
 */
function toGeometry(type: FeatureLayer["geometryType"], parts: readonly (readonly (readonly number[])[])[]) {
  if (type === "esriGeometryPoint") return { x: parts[0][0][0], y: parts[0][0][1] };
  return type === "esriGeometryPolyline" ? { paths: parts } : { rings: parts };
}

/**
 * Comparisons with NaN or undefined are false, so this one condition turns away missing numbers,
 * other text and areas without width or height.
 */
function toExtent(text = ""): MapExtent {
  const [left, bottom, right, top] = text.split(",").map(Number);
  if (left < right && bottom < top) return { crs: "EPSG:3857", left, bottom, right, top };
  throw new ServiceError(400, "InvalidExtent", "Four numbers in EPSG:3857 are needed");
}

function getWorld() {
  const edge = mercatorEdge;
  return { xmin: -edge, ymin: -edge, xmax: edge, ymax: edge, spatialReference: system };
}
