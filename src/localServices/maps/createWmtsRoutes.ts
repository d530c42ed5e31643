/*
 * Serves map tiles by WMTS in two forms: a path that holds all values, and a query with
 * parameters. Both end in sendTile, which reads the tile from the path parameters of a call; the
 * query form therefore first translates its own names into those. The capabilities and the check
 * of a query tile share getLimits, so the range that clients are told is the one that is enforced.
 */
import { type PublicCall, type Routes, ServiceError } from "#localServices/createRequestListener.ts";
import { drawMap } from "./drawMap.ts";
import { buildingPlace } from "./madeUpPlace.ts";
import { getTileExtent, mercatorEdge, readTile } from "./mercatorTiles.ts";
import { sendBytes } from "./sendBytes.ts";

/**
 * Bounds only the levels listed in the capabilities; for requests, readTile has its own limit of
 * 24.
 */
const maxLevel = 20;
/**
 * The scale denominator of level 0, halved with each level. At the 0.28 mm that WMTS takes for a
 * pixel it makes about 156,543 m, which is the width of the square map, twice mercatorEdge,
 * divided by 256 pixels.
 */
const firstScale = 559_082_264.028_717_8;

/**
 * A WMTS with a layer for each form of address: "marks" by a template, "near" by parameters, and only around the building.
 */
export function createWmtsRoutes(origin: string): Routes<PublicCall> {
  const sendTile = (call: PublicCall) => {
    // Throws a 404 unless all three are whole numbers that exist at the level, so the extent below
    // is that of a real tile.
    const { level, column, row } = readTile(call);
    sendBytes(
      call.response,
      "image/png",
      drawMap(getTileExtent(level, column, row), { label: `${level}/${column}/${row}` }),
    );
  };
  return {
    "GET /maps/wmts/marks/{style}/{time}/GoogleMapsCompatible/{level}/{row}/{column}.png": (call) => {
      const { style, time } = call.params;
      // Only the values marked as defaults in the capabilities are served. A client that simply
      // takes the first style or time listed, "fancy" or "2025", gets an error.
      if (style !== "plain" || time !== "2026")
        throw new ServiceError(400, "InvalidParameterValue", "There is no such style or time");
      sendTile(call);
    },
    "GET /maps/wmts": (call) => {
      const { query, response } = call;
      const request = query.get("request")?.toLowerCase();
      if (request === "getcapabilities") {
        sendBytes(response, "application/xml", Buffer.from(writeCapabilities(`${origin}/maps/wmts`)));
        return;
      }
      // All four must match. The time has a default in the capabilities, but a query that leaves
      // it out is still refused.
      if (
        request !== "gettile" ||
        query.get("layer") !== "near" ||
        query.get("style") !== "plain" ||
        query.get("time") !== "2026"
      )
        throw new ServiceError(400, "InvalidParameterValue", "There is no such layer in this style");
      // These are the names that readTile expects, as the path template would have filled them.
      const params = {
        level: query.get("tilematrix") ?? "",
        column: query.get("tilecol") ?? "",
        row: query.get("tilerow") ?? "",
      };
      // A level that is not a number makes both limits NaN, which equals nothing, so the request
      // ends in the error below.
      const limits = getLimits(Number(params.level));
      if (Number(params.column) !== limits.column || Number(params.row) !== limits.row)
        throw new ServiceError(400, "TileOutOfRange", "The layer has no such tile");
      // The copy keeps the response of the call and replaces just its path parameters.
      sendTile({ ...call, params });
    },
  };
}

/** The only tile of a level that has the building. */
function getLimits(level: number): { column: number; row: number } {
  // Column and row come from the place as a fraction of the square map, from the west and from the
  // north: x is about 0.5322 and y about 0.3470. At level 10, times 1024, that is column 544 and
  // row 355.
  const x = buildingPlace.longitude / 360 + 0.5;
  const sine = Math.sin((buildingPlace.latitude * Math.PI) / 180);
  const y = 0.5 - Math.log((1 + sine) / (1 - sine)) / (4 * Math.PI);
  return { column: Math.floor(x * 2 ** level), row: Math.floor(y * 2 ** level) };
}

function writeCapabilities(url: string): string {
  const levels = Array.from({ length: maxLevel + 1 }, (_, level) => level);
  const box = `<ows:WGS84BoundingBox><ows:LowerCorner>-180 -85</ows:LowerCorner><ows:UpperCorner>180 85</ows:UpperCorner></ows:WGS84BoundingBox>`;
  // The default is not the first one, so clients have to look at isDefault.
  const style = `<Style><ows:Identifier>fancy</ows:Identifier></Style>
      <Style isDefault="true"><ows:Identifier>plain</ows:Identifier></Style>`;
  const time = `<Dimension><ows:Identifier>Time</ows:Identifier><Default>2026</Default><Value>2025</Value><Value>2026</Value></Dimension>`;
  // Least and greatest are equal, since the layer has one tile a level.
  const limits = levels.map((level) => {
    const { column, row } = getLimits(level);
    return `<TileMatrixLimits><TileMatrix>${level}</TileMatrix><MinTileRow>${row}</MinTileRow><MaxTileRow>${row}</MaxTileRow>
        <MinTileCol>${column}</MinTileCol><MaxTileCol>${column}</MaxTileCol></TileMatrixLimits>`;
  });
  const matrices = levels.map(
    (level) => `<TileMatrix><ows:Identifier>${level}</ows:Identifier>
      <ScaleDenominator>${firstScale / 2 ** level}</ScaleDenominator>
      <TopLeftCorner>${-mercatorEdge} ${mercatorEdge}</TopLeftCorner><TileWidth>256</TileWidth><TileHeight>256</TileHeight>
      <MatrixWidth>${2 ** level}</MatrixWidth><MatrixHeight>${2 ** level}</MatrixHeight></TileMatrix>`,
  );
  const endpoint = `<ows:DCP><ows:HTTP><ows:Get xlink:href="${url}?"><ows:Constraint name="GetEncoding">
      <ows:AllowedValues><ows:Value>KVP</ows:Value></ows:AllowedValues></ows:Constraint></ows:Get></ows:HTTP></ows:DCP>`;
  return `<?xml version="1.0" encoding="UTF-8"?>
<Capabilities xmlns="http://www.opengis.net/wmts/1.0" xmlns:ows="http://www.opengis.net/ows/1.1"
  xmlns:xlink="http://www.w3.org/1999/xlink" version="1.0.0">
  <ows:ServiceIdentification><ows:Title>Made-up place</ows:Title><ows:ServiceType>OGC WMTS</ows:ServiceType>
    <ows:ServiceTypeVersion>1.0.0</ows:ServiceTypeVersion></ows:ServiceIdentification>
  <ows:OperationsMetadata><ows:Operation name="GetCapabilities">${endpoint}</ows:Operation>
    <ows:Operation name="GetTile">${endpoint}</ows:Operation></ows:OperationsMetadata>
  <Contents>
    <Layer><ows:Title>Marks</ows:Title><ows:Identifier>marks</ows:Identifier>${box}${style}<Format>image/png</Format>${time}
      <TileMatrixSetLink><TileMatrixSet>GoogleMapsCompatible</TileMatrixSet></TileMatrixSetLink>
      <ResourceURL format="image/png" resourceType="tile"
        template="${url}/marks/{Style}/{Time}/{TileMatrixSet}/{TileMatrix}/{TileRow}/{TileCol}.png"/></Layer>
    <Layer><ows:Title>Near marks</ows:Title><ows:Identifier>near</ows:Identifier>${box}${style}<Format>image/png</Format>${time}
      <TileMatrixSetLink><TileMatrixSet>GoogleMapsCompatible</TileMatrixSet>
        <TileMatrixSetLimits>${limits.join("")}</TileMatrixSetLimits></TileMatrixSetLink></Layer>
    <TileMatrixSet><ows:Identifier>GoogleMapsCompatible</ows:Identifier>
      <ows:SupportedCRS>urn:ogc:def:crs:EPSG::3857</ows:SupportedCRS>
      <WellKnownScaleSet>urn:ogc:def:wkss:OGC:1.0:GoogleMapsCompatible</WellKnownScaleSet>${matrices.join("")}</TileMatrixSet>
  </Contents>
</Capabilities>`;
}
