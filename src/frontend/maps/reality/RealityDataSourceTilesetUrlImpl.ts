import { RealityDataFormat, type RealityDataSourceKey } from "#common/display/RealityDataSourceKey.ts";
import { getOrreryAccessTokenAndEndpointUrl, OrreryIonAssetProvider } from "./OrreryIonAssetProvider.ts";
import type { PublisherProductInfo, RealityDataSource, SpatialLocationAndExtents } from "./RealityDataSource.ts";
import { ThreeDTileFormatInterpreter } from "./ThreeDTileFormatInterpreter.ts";
import { getContentType, TilesetFiles } from "./TilesetFiles.ts";
import { TPCFormatInterpreter } from "./TPCFormatInterpreter.ts";

/** Reality data at an address, which is the id of their key. */
export class RealityDataSourceTilesetUrlImpl implements RealityDataSource {
  readonly key: RealityDataSourceKey;
  readonly usesGeometricError = true;
  private files: Promise<TilesetFiles | undefined> | undefined;
  private rootDocument: Promise<unknown> | undefined;

  constructor(key: RealityDataSourceKey) {
    this.key = key;
  }

  /** Resolves to `undefined` for a key without an address. */
  static async createFromKey(key: RealityDataSourceKey): Promise<RealityDataSource | undefined> {
    const source = new RealityDataSourceTilesetUrlImpl(key);
    return (await source.getFiles()) && source;
  }

  protected async findFiles(): Promise<TilesetFiles | undefined> {
    const { id } = this.key;
    const asset = OrreryIonAssetProvider.parseOrreryUrl(id);
    if (asset) return createOrreryFiles(asset.id, asset.key);
    return URL.canParse(id) ? new TilesetFiles(new URL(id)) : undefined;
  }

  private getFiles(): Promise<TilesetFiles | undefined> {
    this.files ??= this.findFiles();
    return this.files;
  }

  private async expectFiles(): Promise<TilesetFiles> {
    const files = await this.getFiles();
    if (!files) throw new Error("The reality data have no address");
    return files;
  }

  async getServiceUrl(): Promise<string | undefined> {
    return (await this.getFiles())?.baseUrl.href;
  }

  getBlobUrl(): Promise<string | undefined> {
    return this.getServiceUrl();
  }

  getRootDocument(): Promise<unknown> {
    this.rootDocument ??= this.expectFiles().then((files) => files.fetchJson(files.baseUrl.href));
    return this.rootDocument;
  }

  async getTileContent(url: string): Promise<Uint8Array> {
    return (await this.expectFiles()).fetchBytes(url);
  }

  async getTileJson(url: string): Promise<unknown> {
    return (await this.expectFiles()).fetchJson(url);
  }

  getTileContentType(url: string): "tile" | "tileset" {
    return getContentType(url);
  }

  async getSpatialLocationAndExtents(): Promise<SpatialLocationAndExtents | undefined> {
    if (this.key.format !== RealityDataFormat.TPC)
      return ThreeDTileFormatInterpreter.getSpatialLocationAndExtents(await this.getRootDocument());
    const url = await this.getBlobUrl();
    if (!url) return undefined;
    const reader = await TPCFormatInterpreter.getFileReaderFromBlobFileURL(url);
    return TPCFormatInterpreter.getSpatialLocationAndExtents(reader);
  }

  async getPublisherProductInfo(): Promise<PublisherProductInfo> {
    return ThreeDTileFormatInterpreter.getPublisherProductInfo(await this.getRootDocument());
  }
}

/** The buildings of the whole earth. */
export class RealityDataSourceOrreryIonAssetImpl extends RealityDataSourceTilesetUrlImpl {
  static override async createFromKey(key: RealityDataSourceKey): Promise<RealityDataSource | undefined> {
    const source = new RealityDataSourceOrreryIonAssetImpl(key);
    return (await source.getServiceUrl()) ? source : undefined;
  }

  protected override findFiles(): Promise<TilesetFiles | undefined> {
    return createOrreryFiles(OrreryIonAssetProvider.osmBuildingId);
  }
}

async function createOrreryFiles(assetId: number | string, key?: string): Promise<TilesetFiles | undefined> {
  const { url, token } = await getOrreryAccessTokenAndEndpointUrl(assetId, key);
  if (!url || !URL.canParse(url)) return undefined;
  return new TilesetFiles(new URL(url), token ? { authorization: `Bearer ${token}` } : {});
}
