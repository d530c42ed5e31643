/*
 * Answers the WMS operations GetCapabilities, GetMap and GetFeatureInfo under one route. The layer
 * table serves both sides: the capabilities advertise it, and requests are checked against it.
 * Layers and box are read before the operation is chosen, so a picture and a click fail in the
 * same way. Both then place marks with toPixel, which lets a click find what the picture shows.
 */
import { type PublicCall, type Query, type Routes, ServiceError } from "#localServices/createRequestListener.ts";
import { drawMap, type MapExtent, toPixel } from "./drawMap.ts";
import { type Mark, marks } from "./madeUpPlace.ts";
import { sendBytes } from "./sendBytes.ts";

interface Layer {
  readonly title: string;
  /**
   * Has to include EPSG:4326, because the capabilities state that system once and every layer
   * inherits it.
   */
  readonly systems: readonly MapExtent["crs"][];
  readonly kinds: readonly Mark["kind"][];
}

/**
 * The keys are the names that clients send in LAYERS and read in the capabilities.
 */
const layers: Readonly<Record<string, Layer>> = {
  corners: { title: "Corners", systems: ["EPSG:3857", "EPSG:4326"], kinds: ["corner"] },
  trees: { title: "Trees", systems: ["EPSG:3857", "EPSG:4326"], kinds: ["tree"] },
  wells: { title: "Wells, by longitude and latitude only", systems: ["EPSG:4326"], kinds: ["well"] },
};

/** A WMS of versions 1.1.1 and 1.3.0, with a layer for each kind of mark. */
export function createWmsRoutes(origin: string): Routes<PublicCall> {
  return {
    "GET /maps/wms": ({ query, response }) => {
      // Every version but 1.1.1, even a missing one, counts as 1.3.0. This decides the names of
      // parameters (crs or srs, i or x) and the order of the box.
      const isNew = query.get("version") !== "1.1.1";
      const request = query.get("request")?.toLowerCase();
      if (request === "getcapabilities") {
        sendBytes(response, "text/xml", Buffer.from(writeCapabilities(`${origin}/maps/wms`, isNew)));
        return;
      }
      const names = (query.get("layers") ?? "").split(",");
      // Unknown names drop out here, and the comparison of lengths below notices it:
      // "corners,lakes" leaves one layer for two names and is refused. So is "wells" in EPSG:3857,
      // which that layer lacks.
      const known = names.map((name) => layers[name]).filter((layer) => layer !== undefined);
      const extent = readExtent(query, isNew);
      if (known.length < names.length || !known.every(({ systems }) => systems.includes(extent.crs)))
        throw new ServiceError(400, "LayerNotDefined", "There is no such layer in this system");
      // Four bytes a pixel make 64 MiB for a picture of 4096 by 4096.
      const [width, height] = [query.getNumber("width", 256, 1, 4096), query.getNumber("height", 256, 1, 4096)];
      // The order of LAYERS is lost on purpose of drawing: drawMap only asks whether a kind is
      // included and stacks by the order of the marks.
      const kinds = known.flatMap((layer) => layer.kinds);
      if (request === "getmap") {
        const isTransparent = query.get("transparent")?.toLowerCase() === "true";
        sendBytes(response, "image/png", drawMap(extent, { width, height, isTransparent, kinds }));
      } else if (request === "getfeatureinfo") {
        const [x, y] = [query.getNumber(isNew ? "i" : "x", 0), query.getNumber(isNew ? "j" : "y", 0)];
        // Width and height must be those of the picture that was clicked, or the pixels do not
        // match. The radius reaches a little beyond the drawn square: a click 3 and 3 pixels off
        // is 4.24 away and hits, one 3 and 4 off is exactly 5 away and misses.
        const found = marks.filter((mark) => {
          const pixel = toPixel(extent, mark, width, height);
          return kinds.includes(mark.kind) && Math.hypot(pixel.x - x, pixel.y - y) < 5;
        });
        sendBytes(
          response,
          "text/html",
          Buffer.from(found.map(({ name }) => `<b onclick="alert(1)">${name}</b>`).join("<br>")),
        );
      } else throw new ServiceError(400, "OperationNotSupported", "Ask for GetCapabilities, GetMap or GetFeatureInfo");
    },
  };
}

/**
 * With version 1.3.0 and EPSG:4326, the box 47.5,11,48.5,12 gives left 11, bottom 47.5, right 12
 * and top 48.5. In EPSG:3857, or with 1.1.1, the numbers are taken as they come.
 */
function readExtent(query: Query, isNew: boolean): MapExtent {
  const crs = query.get(isNew ? "crs" : "srs");
  const box = (query.get("bbox") ?? "").split(",").map(Number);
  if ((crs !== "EPSG:3857" && crs !== "EPSG:4326") || box.length !== 4 || !box.every(Number.isFinite))
    throw new ServiceError(400, "InvalidCRS", "A known system and a box of four numbers are needed");
  // Since 1.3.0 the order is that of the system, which has latitudes first.
  const [left, bottom, right, top] = isNew && crs === "EPSG:4326" ? [box[1], box[0], box[3], box[2]] : box;
  // toPixel divides by the width and the height of the box, so neither may be zero.
  if (!(left < right && bottom < top)) throw new ServiceError(400, "InvalidBox", "The box is empty");
  return { crs, left, bottom, right, top };
}

function writeCapabilities(url: string, isNew: boolean): string {
  const [tag, system] = isNew ? ["WMS_Capabilities", "CRS"] : ["WMT_MS_Capabilities", "SRS"];
  const resource = `<OnlineResource xmlns:xlink="http://www.w3.org/1999/xlink" xlink:type="simple" xlink:href="${url}?"/>`;
  const post = `<DCPType><HTTP><Get>${resource}</Get></HTTP></DCPType>`;
  const world = isNew
    ? `<EX_GeographicBoundingBox><westBoundLongitude>11</westBoundLongitude><eastBoundLongitude>12</eastBoundLongitude>
       <southBoundLatitude>47.5</southBoundLatitude><northBoundLatitude>48.5</northBoundLatitude></EX_GeographicBoundingBox>`
    : `<LatLonBoundingBox minx="11" miny="47.5" maxx="12" maxy="48.5"/>`;
  // The outermost group says what holds for all.
  const common = "EPSG:4326";
  // Only systems beyond the inherited one are written: corners and trees add EPSG:3857, wells add
  // nothing.
  const children = Object.entries(layers).map(([name, { title, systems }]) => {
    const more = systems.filter((id) => id !== common).map((id) => `<${system}>${id}</${system}>`);
    return `<Layer queryable="1"><Name>${name}</Name><Title>${title}</Title>${more.join("")}</Layer>`;
  });
  // Nothing may stand before the XML declaration, not even a blank, so the text starts right after
  // the backtick.
  return `<?xml version="1.0" encoding="UTF-8"?>
<${tag} version="${isNew ? "1.3.0" : "1.1.1"}"${isNew ? ' xmlns="http://www.opengis.net/wms"' : ""}>
  <Service><Name>WMS</Name><Title>Made-up place</Title>${resource}</Service>
  <Capability>
    <Request>
      <GetCapabilities><Format>text/xml</Format>${post}</GetCapabilities>
      <GetMap><Format>image/png</Format>${post}</GetMap>
      <GetFeatureInfo><Format>text/html</Format>${post}</GetFeatureInfo>
    </Request>
    <Exception><Format>XML</Format></Exception>
    <Layer><Title>Marks</Title><${system}>${common}</${system}>${world}
      <Layer><Title>By kind</Title>${children.join("\n")}</Layer>
    </Layer>
  </Capability>
</${tag}>`;
}
