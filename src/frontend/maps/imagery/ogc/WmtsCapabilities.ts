import { MapCartoRectangle } from "#common/geo/MapCartoRectangle.ts";
import type { Credentials } from "#frontend/maps/imagery/basicAuthorization.ts";
import { readText } from "#frontend/maps/imagery/readText.ts";
import { requestDocument } from "#frontend/maps/imagery/requestDocument.ts";
import { Range2d } from "#geometry/foundation/Range2d.ts";

/** Records of the capabilities of a WMTS 1.0.0. Each class reads one element. */
export class ServiceIdentification {
  readonly abstract: string | undefined;
  readonly serviceType: string | undefined;
  readonly serviceTypeVersion: string | undefined;
  readonly title: string | undefined;
  readonly keywords: readonly string[] | undefined;
  readonly accessConstraints: string | undefined;
  readonly fees: string | undefined;

  constructor(element: Element) {
    this.abstract = getText(element, "Abstract");
    this.serviceType = getText(element, "ServiceType");
    this.serviceTypeVersion = getText(element, "ServiceTypeVersion");
    this.title = getText(element, "Title");
    const [keywords] = find(element, "Keywords");
    this.keywords =
      keywords &&
      find(keywords, "Keyword")
        .map(({ textContent }) => textContent ?? "")
        .filter((text) => text !== "");
    this.accessConstraints = getText(element, "AccessConstraints");
    this.fees = getText(element, "Fees");
  }
}

/** An address for requests of one kind. */
export class HttpDcp {
  readonly url: string | undefined;
  readonly constraintName: string;
  /** "KVP" or "REST". */
  readonly encoding: string | undefined;

  constructor(element: Element) {
    this.url = element.getAttribute("xlink:href") ?? undefined;
    const [constraint] = find(element, "Constraint");
    this.constraintName = constraint?.getAttribute("name") ?? "";
    const [values] = constraint ? find(constraint, "AllowedValues") : [];
    if (values && this.constraintName.endsWith("GetEncoding")) this.encoding = getText(values, "Value");
  }
}

class WmtsOperation {
  readonly name: string | undefined;
  readonly getDcpHttp: readonly HttpDcp[] | undefined;
  readonly postDcpHttp: readonly HttpDcp[] | undefined;

  constructor(element: Element) {
    this.name = element.getAttribute("name") ?? undefined;
    const [dcp] = find(element, "DCP");
    const [http] = dcp ? find(dcp, "HTTP") : [];
    const read = (name: string) => {
      const found = http ? find(http, name).map((address) => new HttpDcp(address)) : [];
      return found.length > 0 ? found : undefined;
    };
    this.getDcpHttp = read("Get");
    this.postDcpHttp = read("Post");
  }
}

export class OperationMetadata {
  readonly getCapabilities: WmtsOperation | undefined;
  readonly getTile: WmtsOperation | undefined;
  readonly getFeatureInfo: WmtsOperation | undefined;

  constructor(element: Element) {
    const operations = find(element, "Operation").map((operation) => new WmtsOperation(operation));
    const findLast = (name: string) => operations.findLast((operation) => operation.name === name);
    this.getCapabilities = findLast("GetCapabilities");
    this.getTile = findLast("GetTile");
    this.getFeatureInfo = findLast("GetFeatureInfo");
  }
}

export class BoundingBox {
  readonly crs: string | undefined;
  readonly range: Range2d | undefined;

  constructor(element: Element) {
    this.crs = element.getAttribute("crs") ?? undefined;
    const [low, high] = ["LowerCorner", "UpperCorner"].map((name) => getText(element, name)?.split(" ").map(Number));
    const isComplete = low?.length === 2 && high?.length === 2 && [...low, ...high].every(Number.isFinite);
    if (isComplete) this.range = new Range2d(low[0], low[1], high[0], high[1]);
  }
}

export class WmtsStyle {
  readonly isDefault: boolean;
  readonly title: string | undefined;
  readonly identifier: string | undefined;

  constructor(element: Element) {
    this.isDefault = element.getAttribute("isDefault")?.toLowerCase() === "true";
    this.title = getText(element, "Title");
    this.identifier = getText(element, "Identifier");
  }
}

/** Which tiles of one matrix a layer has. */
export class TileMatrixSetLimits {
  readonly tileMatrix: string | undefined;
  /** Columns and rows, both ends included. */
  readonly limits: Range2d | undefined;

  constructor(element: Element) {
    this.tileMatrix = getText(element, "TileMatrix");
    const names = ["MinTileCol", "MinTileRow", "MaxTileCol", "MaxTileRow"];
    const [left, top, right, bottom] = names.map((name) => Number(getText(element, name) ?? Number.NaN));
    if (Number.isFinite(left + top + right + bottom)) this.limits = new Range2d(left, top, right, bottom);
  }
}

export class TileMatrixSetLink {
  readonly tileMatrixSet: string;
  readonly tileMatrixSetLimits: readonly TileMatrixSetLimits[];

  constructor(element: Element) {
    this.tileMatrixSet = getText(element, "TileMatrixSet") ?? "";
    const [limits] = find(element, "TileMatrixSetLimits");
    this.tileMatrixSetLimits = limits
      ? find(limits, "TileMatrixLimits").map((matrix) => new TileMatrixSetLimits(matrix))
      : [];
  }
}

export interface WmtsResourceUrl {
  readonly format: string;
  readonly template: string;
}

/** What tiles differ by apart from their place, such as the time. */
export interface WmtsDimension {
  readonly identifier: string;
  /** Its value unless people ask for another one. */
  readonly value: string;
}

export class WmtsLayer {
  readonly identifier: string;
  readonly title: string | undefined;
  readonly styles: readonly WmtsStyle[];
  /** Media types of its tiles. */
  readonly formats: readonly string[];
  readonly resourceUrls: readonly WmtsResourceUrl[];
  readonly dimensions: readonly WmtsDimension[];
  readonly wsg84BoundingBox: MapCartoRectangle | undefined;
  readonly tileMatrixSetLinks: readonly TileMatrixSetLink[];

  constructor(element: Element) {
    this.identifier = getText(element, "Identifier", true) ?? "";
    this.title = getText(element, "Title", true);
    this.styles = find(element, "Style").map((style) => new WmtsStyle(style));
    this.formats = find(element, "Format").map(({ textContent }) => textContent?.trim() ?? "");
    this.resourceUrls = find(element, "ResourceURL")
      .filter((resource) => (resource.getAttribute("resourceType") ?? "tile") === "tile")
      .map((resource) => ({
        format: resource.getAttribute("format") ?? "",
        template: resource.getAttribute("template") ?? "",
      }));
    this.dimensions = find(element, "Dimension").map((dimension) => ({
      identifier: getText(dimension, "Identifier") ?? "",
      value: getText(dimension, "Default") ?? getText(dimension, "Value") ?? "",
    }));
    const [box] = find(element, "WGS84BoundingBox").map((found) => new BoundingBox(found).range);
    if (box) this.wsg84BoundingBox = MapCartoRectangle.fromDegrees(box.low.x, box.low.y, box.high.x, box.high.y);
    this.tileMatrixSetLinks = find(element, "TileMatrixSetLink").map((link) => new TileMatrixSetLink(link));
  }
}

export interface TileMatrix {
  readonly identifier: string;
  readonly scaleDenominator: number;
}

export class TileMatrixSet {
  readonly identifier: string;
  readonly title: string | undefined;
  readonly abstract: string | undefined;
  readonly supportedCrs: string;
  /** Empty when it isn't a well-known one. */
  readonly wellKnownScaleSet: string;
  readonly tileMatrix: readonly TileMatrix[];

  constructor(element: Element) {
    this.identifier = getText(element, "Identifier", true) ?? fail("No Identifier found.");
    this.title = getText(element, "Title", true);
    this.abstract = getText(element, "Abstract", true);
    this.supportedCrs = getText(element, "SupportedCRS", true) ?? fail("No supported CRS found.");
    this.wellKnownScaleSet = getText(element, "WellKnownScaleSet", true) ?? "";
    this.tileMatrix = find(element, "TileMatrix").map((matrix) => ({
      identifier: getText(matrix, "Identifier") ?? "",
      scaleDenominator: Number(getText(matrix, "ScaleDenominator")),
    }));
    if (this.tileMatrix.length === 0) fail("No matrix set link found for WMTS layer");
  }

  /** Returns the matrix for a level of the map. Sets may begin at a finer one, and list the finest first. */
  findMatrix(level: number): TileMatrix | undefined {
    return this.tileMatrix.find((matrix) => getMapLevel(matrix) === level);
  }

  /** The levels of the map that there are tiles for. */
  get mapLevels(): number[] {
    return this.tileMatrix.map(getMapLevel).filter(Number.isFinite);
  }
}

/** The name of the only set whose tiles are those of the map. */
const googleMapsCompatibleName = "googlemapscompatible";
const googleMapsCompatibleScale = 559_082_264.028_717_8;

/** Each level has half the scale of the one before. */
const getMapLevel = ({ scaleDenominator }: TileMatrix) =>
  Math.round(Math.log2(googleMapsCompatibleScale / scaleDenominator));

export class Contents {
  readonly layers: readonly WmtsLayer[];
  readonly tileMatrixSets: readonly TileMatrixSet[];

  constructor(element: Element) {
    this.layers = find(element, "Layer").map((layer) => new WmtsLayer(layer));
    this.tileMatrixSets = [...element.children]
      .filter(({ localName }) => localName === "TileMatrixSet")
      .map((set) => new TileMatrixSet(set));
  }

  getGoogleMapsCompatibleTileMatrixSet(): TileMatrixSet[] {
    return this.tileMatrixSets.filter(
      ({ wellKnownScaleSet, supportedCrs, tileMatrix }) =>
        wellKnownScaleSet.toLowerCase().includes(googleMapsCompatibleName) ||
        (/3857|900913/.test(supportedCrs) &&
          tileMatrix.some(({ scaleDenominator: scale }) => Math.abs(scale - googleMapsCompatibleScale) < 1)),
    );
  }

  getEpsg4326CompatibleTileMatrixSet(): TileMatrixSet[] {
    return this.tileMatrixSets.filter(({ supportedCrs }) => supportedCrs.includes("4326"));
  }
}

/** What a WMTS says of itself. */
export class WmtsCapabilities {
  readonly version: string | undefined;
  readonly serviceIdentification: ServiceIdentification | undefined;
  readonly operationsMetadata: OperationMetadata | undefined;
  readonly contents: Contents | undefined;

  constructor(document: Document) {
    const root = document.documentElement;
    if (root.localName !== "Capabilities") throw new Error("The answer has no WMTS capabilities");
    this.version = root.getAttribute("version") ?? undefined;
    const read = <T>(name: string, Record: new (element: Element) => T) => {
      const [element] = find(root, name);
      return element && new Record(element);
    };
    this.serviceIdentification = read("ServiceIdentification", ServiceIdentification);
    this.operationsMetadata = read("OperationsMetadata", OperationMetadata);
    this.contents = read("Contents", Contents);
  }

  static async create(url: string, credentials?: Credentials): Promise<WmtsCapabilities> {
    const response = await requestDocument(url, credentials);
    return new WmtsCapabilities(new DOMParser().parseFromString(await readText(response), "application/xml"));
  }
}

/** Elements of that name, whatever prefix they have, in the order of the document. */
function find(element: Element, name: string): Element[] {
  return [...element.getElementsByTagNameNS("*", name)];
}

/** The text of the first one; only of a child when `isChild`, as elements further down have the same names. */
function getText(element: Element, name: string, isChild = false): string | undefined {
  const [found] = isChild ? [...element.children].filter(({ localName }) => localName === name) : find(element, name);
  return found?.textContent?.trim();
}

function fail(message: string): never {
  throw new Error(message);
}
