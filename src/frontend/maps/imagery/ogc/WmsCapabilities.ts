import type { MapSubLayerProps } from "#common/display/MapSubLayerSettings.ts";
import { MapCartoRectangle } from "#common/geo/MapCartoRectangle.ts";
import type { Credentials } from "#frontend/maps/imagery/basicAuthorization.ts";
import { readText } from "#frontend/maps/imagery/readText.ts";
import { requestDocument } from "#frontend/maps/imagery/requestDocument.ts";

/** West, south, east and north. */
type Box = readonly number[];

/** A layer as the reader of capabilities returns it. What groups say is repeated in their layers. */
export interface WmsLayerProps {
  readonly Name?: string;
  readonly Title?: string;
  readonly queryable?: boolean;
  readonly Layer?: readonly WmsLayerProps[];
  readonly CRS?: readonly string[];
  readonly SRS?: readonly string[];
  readonly LatLonBoundingBox?: Box | { readonly extent: Box };
  readonly EX_GeographicBoundingBox?: Box;
  readonly BoundingBox?: readonly {
    readonly crs?: string | null;
    readonly srs?: string | null;
    readonly extent: Box;
  }[];
}

/** What a WMS says of itself. */
export class WmsCapabilities {
  readonly version: string;
  /** Under which all others lie. */
  readonly layer: WmsLayerProps | undefined;
  /** All layers and groups. Their `CRS` lists the systems in every version. */
  readonly layers: readonly WmsLayerProps[];
  /** How the server can answer what is at a place, as MIME types. */
  readonly infoFormats: readonly string[];
  /** The MIME type to ask for pictures by: PNG where the server has it. Some have aerial photos only as JPEG. */
  readonly pictureFormat: string;

  constructor(
    version: string,
    layer: WmsLayerProps | undefined,
    infoFormats: readonly string[] = [],
    pictureFormats: readonly string[] = [],
  ) {
    this.version = version;
    this.layer = layer;
    this.infoFormats = infoFormats;
    // Some names say how many colours there are, such as "image/png; mode=8bit".
    const find = (kind: RegExp) => pictureFormats.find((format) => kind.test(format));
    this.pictureFormat = find(/^image\/png$/) ?? find(/^image\/png/) ?? find(/^image\/jpe?g/) ?? "image/png";
    this.layers = layer ? flatten(layer) : [];
  }

  static async create(url: string, credentials?: Credentials): Promise<WmsCapabilities> {
    const [{ default: Reader }, response] = await Promise.all([
      import("ol/format/WMSCapabilities.js"),
      requestDocument(url, credentials),
    ]);
    const { version, Capability } = new Reader().read(await readText(response)) ?? {};
    if (!version || !Capability) throw new Error("The answer has no WMS capabilities");
    const { GetFeatureInfo, GetMap } = Capability.Request ?? {};
    return new WmsCapabilities(String(version), Capability.Layer, GetFeatureInfo?.Format, GetMap?.Format);
  }

  /** Whether boxes have the order of their system, as in version 1.3. */
  get isVersion13(): boolean {
    const [major, minor] = this.version.split(".").map(Number);
    return major > 1 || minor >= 3;
  }

  /**
   * Returns the layers for people to choose from, and the groups that hold them. A group with a name is a layer itself, which
   * draws all that it holds: it is hidden, so that people can choose.
   */
  getSubLayers(): MapSubLayerProps[] {
    const subLayers: MapSubLayerProps[] = [];
    const add = (layer: WmsLayerProps, parent?: number): number => {
      const id = subLayers.length;
      subLayers.push({});
      const children = layer.Layer?.map((child) => add(child, id));
      subLayers[id] = {
        name: layer.Name ?? "",
        title: layer.Title ?? layer.Name ?? "",
        visible: !(layer.Name && children?.length),
        id,
        ...(parent !== undefined && { parent }),
        ...(children && { children }),
      };
      return id;
    };
    if (this.layer) add(this.layer);
    return subLayers;
  }
}

/** Whether the server draws a layer in the system with this EPSG code. */
export function isInSystem({ CRS = [] }: WmsLayerProps, code: "3857" | "4326"): boolean {
  return CRS.some((name) => name.includes(code));
}

/** Returns where a layer lies; `undefined` when it doesn't say. */
export function rangeFromJSON(layer: WmsLayerProps): MapCartoRectangle | undefined {
  const { LatLonBoundingBox: old, EX_GeographicBoundingBox: geographic, BoundingBox = [] } = layer;
  const findBox = (name: string) => BoundingBox.find(({ crs, srs }) => (crs ?? srs) === name);
  const byDegrees = findBox("EPSG:4326");
  const [a, b, c, d] = byDegrees?.extent ?? [];
  const box =
    (old && ("extent" in old ? old.extent : old)) ??
    geographic ??
    findBox("CRS:84")?.extent ??
    // Version 1.3, which alone speaks of a CRS, has the latitude first.
    (byDegrees?.crs ? [b, a, d, c] : byDegrees?.extent);
  if (box?.length !== 4 || !box.every(Number.isFinite)) return undefined;
  return MapCartoRectangle.fromDegrees(box[0], box[1], box[2], box[3]);
}

/** Returns a layer and all below it. The reader repeats only what the nearest group says, not those around it. */
function flatten(layer: WmsLayerProps, group: WmsLayerProps = {}): WmsLayerProps[] {
  const whole = {
    ...layer,
    CRS: [...(layer.CRS ?? layer.SRS ?? []), ...(group.CRS ?? [])],
    LatLonBoundingBox: layer.LatLonBoundingBox ?? group.LatLonBoundingBox,
    EX_GeographicBoundingBox: layer.EX_GeographicBoundingBox ?? group.EX_GeographicBoundingBox,
    BoundingBox: layer.BoundingBox ?? group.BoundingBox,
  };
  return [whole, ...(layer.Layer ?? []).flatMap((child) => flatten(child, whole))];
}
