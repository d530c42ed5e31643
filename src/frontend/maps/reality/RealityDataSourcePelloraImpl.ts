import {
  DefaultSupportedTypes,
  RealityDataFormat,
  RealityDataProvider,
  type RealityDataSourceKey,
} from "#common/display/RealityDataSourceKey.ts";
import { Logger } from "#core/logging/Logger.ts";
import { FrontendLoggerCategory } from "#frontend/services/FrontendLoggerCategory.ts";
import { isValidSASToken } from "./isValidSASToken.ts";
import type { RealityDataAccess, RealityDataRecord } from "./RealityDataAccess.ts";
import type { PublisherProductInfo, RealityDataSource, SpatialLocationAndExtents } from "./RealityDataSource.ts";
import { realityServices } from "./realityServices.ts";
import { ThreeDTileFormatInterpreter } from "./ThreeDTileFormatInterpreter.ts";
import { getContentType, TilesetFiles } from "./TilesetFiles.ts";
import { TPCFormatInterpreter } from "./TPCFormatInterpreter.ts";

/** Reality data that the cloud keeps for projects. */
export class RealityDataSourcePelloraImpl implements RealityDataSource {
  readonly key: RealityDataSourceKey;
  readonly usesGeometricError = true;
  private readonly realityDataId: string;
  private record: RealityDataRecord | undefined;
  private tilesetUrl: string | undefined;
  /** The signed address of the root document. Others are relative to it. */
  private rootUrl: Promise<URL> | undefined;

  private constructor(key: RealityDataSourceKey) {
    this.key = key;
    this.realityDataId = key.id;
  }

  /** Resolves to `undefined` for another provider's key, and when the service doesn't give the data. */
  static async createFromKey(
    key: RealityDataSourceKey,
    daxelId: string | undefined,
  ): Promise<RealityDataSource | undefined> {
    if (key.provider !== RealityDataProvider.Pellora) return undefined;
    const source = new RealityDataSourcePelloraImpl(key);
    try {
      await source.queryRealityData(daxelId);
      await source.getServiceUrl(daxelId);
    } catch (error) {
      Logger.logWarning(FrontendLoggerCategory.RealityData, `Reality data ${key.id} can't be had: ${error}`);
    }
    return source.tilesetUrl === undefined ? undefined : source;
  }

  get realityDataType(): string | undefined {
    return this.record?.type;
  }

  /** Does nothing while nobody is signed in. */
  async queryRealityData(daxelId: string | undefined): Promise<void> {
    if (this.record) return;
    const token = await getAccessToken();
    if (!token || !this.realityDataId) return;
    this.record = await expectAccess().getRealityData(token, daxelId || this.key.daxelId, this.realityDataId);
  }

  async getServiceUrl(daxelId?: string): Promise<string | undefined> {
    if (this.tilesetUrl !== undefined) return this.tilesetUrl;
    const access = expectAccess();
    try {
      this.tilesetUrl = await access.getRealityDataUrl(daxelId || this.key.daxelId, this.realityDataId);
    } catch {
      const message = `Error getting URL from Pellora using realityDataId=${this.realityDataId} and daxelId=${daxelId}`;
      Logger.logError(FrontendLoggerCategory.RealityData, message);
    }
    return this.tilesetUrl;
  }

  async getRootDocument(): Promise<unknown> {
    if (!(await getAccessToken())) return undefined;
    const files = await this.getFiles();
    return files.fetchJson(files.baseUrl.href);
  }

  async getTileContent(url: string): Promise<Uint8Array> {
    return (await this.getFiles()).fetchBytes(url);
  }

  async getTileJson(url: string): Promise<unknown> {
    return (await this.getFiles()).fetchJson(url);
  }

  getTileContentType(url: string): "tile" | "tileset" {
    return getContentType(url);
  }

  async getBlobUrl(): Promise<string | undefined> {
    if (!(await getAccessToken())) return undefined;
    return (await this.getFiles()).baseUrl.href;
  }

  /** Asks for another signature when that of the addresses has run out. */
  private async getFiles(): Promise<TilesetFiles> {
    const known = await this.rootUrl;
    if (known && (!known.searchParams.has("se") || isValidSASToken(known.href))) return new TilesetFiles(known);
    const { record } = this;
    if (!record) throw new Error("Reality Data not defined");
    const { rootDocument } = record;
    if (!rootDocument) throw new Error(`Root document not defined for reality data: ${record.id}`);
    this.rootUrl = getAccessToken().then((token) => record.getBlobUrl(token, rootDocument));
    // A failure counts for those who wait now, not for those who ask later.
    this.rootUrl.catch(() => {
      this.rootUrl = undefined;
    });
    return new TilesetFiles(await this.rootUrl);
  }

  async getSpatialLocationAndExtents(): Promise<SpatialLocationAndExtents | undefined> {
    if (this.realityDataType === DefaultSupportedTypes.TMR) return undefined;
    if (this.key.format === RealityDataFormat.ThreeDTile)
      return ThreeDTileFormatInterpreter.getSpatialLocationAndExtents(await this.getRootDocument());
    if (this.key.format !== RealityDataFormat.TPC || !this.record?.rootDocument) return undefined;
    const url = await this.getBlobUrl();
    if (!url) return undefined;
    const reader = await TPCFormatInterpreter.getFileReaderFromBlobFileURL(url);
    return TPCFormatInterpreter.getSpatialLocationAndExtents(reader);
  }

  async getPublisherProductInfo(): Promise<PublisherProductInfo> {
    return ThreeDTileFormatInterpreter.getPublisherProductInfo(await this.getRootDocument());
  }
}

async function getAccessToken(): Promise<string> {
  return (await realityServices.getAccessToken?.()) ?? "";
}

function expectAccess(): RealityDataAccess {
  if (realityServices.access) return realityServices.access;
  throw new Error(
    "Missing an implementation of RealityDataAccess on VarnixApp, it is required to access reality data. Please provide an implementation to the VarnixApp.startup using VarnixAppOptions.realityDataAccess.",
  );
}
