import {
  RealityDataFormat,
  RealityDataProvider,
  type RealityDataSourceKey,
} from "#common/display/RealityDataSourceKey.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import { OrreryIonAssetProvider } from "./OrreryIonAssetProvider.ts";
import { realityServices } from "./realityServices.ts";

/** Where reality data lie. */
export interface SpatialLocationAndExtents {
  /** Around the data: in metres from the middle of the earth or, for data without a place there, in their own coordinates. */
  readonly worldRange: Range3d;
  readonly isGeolocated: boolean;
  /** The place of their middle, in degrees and metres above the ellipsoid. */
  readonly location?: { readonly longitude: number; readonly latitude: number; readonly height: number };
}

/** Who made reality data, as far as they say it. */
export interface PublisherProductInfo {
  readonly product: string;
  readonly engine: string;
  readonly version: string;
}

/** Knows where reality data are, and fetches them. */
export interface RealityDataSource {
  readonly key: RealityDataSourceKey;
  /** Whether tiles say how far they are from the truth, in metres. */
  readonly usesGeometricError: boolean;
  /** How many pixels tiles may be off. */
  readonly maximumScreenSpaceError?: number;
  readonly realityDataType?: string;
  getServiceUrl(daxelId?: string): Promise<string | undefined>;
  getRootDocument(daxelId?: string): Promise<unknown>;
  /** Takes an address relative to that of the root document. */
  getTileContent(url: string): Promise<Uint8Array | undefined>;
  getTileJson(url: string): Promise<unknown>;
  getTileContentType(url: string): "tile" | "tileset";
  /** Returns the address of a file at which ranges of bytes can be asked for, good at this moment. */
  getBlobUrl(): Promise<string | undefined>;
  getSpatialLocationAndExtents(): Promise<SpatialLocationAndExtents | undefined>;
  getPublisherProductInfo(): Promise<PublisherProductInfo>;
}

const guid = "[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}";

export const RealityDataSource = {
  /** Resolves to `undefined` when nobody knows the data. */
  async fromKey(key: RealityDataSourceKey, daxelId?: string): Promise<RealityDataSource | undefined> {
    return realityServices.sourceProviders?.find(key.provider)?.createRealityDataSource(key, daxelId);
  },

  /** Finds out what an address leads to. `provider` is whose id it is if it is no address. */
  createKeyFromUrl(url: string, provider: RealityDataProvider): RealityDataSourceKey {
    const format = /\.tpc(?:$|[?#])/i.test(url) ? RealityDataFormat.TPC : RealityDataFormat.ThreeDTile;
    // The key for all assets of the service is that of its buildings.
    if (OrreryIonAssetProvider.isProviderUrl(url)) return { provider: RealityDataProvider.TilesetUrl, format, id: url };
    const [, id] = new RegExp(`/realitydata/(${guid})`, "i").exec(url) ?? [];
    if (id) {
      const daxelId = URL.parse(url)?.searchParams.get("daxelId") ?? undefined;
      return { provider: RealityDataProvider.Pellora, format, id, ...(daxelId && { daxelId }) };
    }
    if (!URL.canParse(url)) return { provider, format, id: url };
    const isCloud = format === RealityDataFormat.TPC;
    return { provider: isCloud ? RealityDataProvider.TarsiBlob : RealityDataProvider.TilesetUrl, format, id: url };
  },
};
