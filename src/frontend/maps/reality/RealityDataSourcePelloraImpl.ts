/*
 * Gets a project's reality data in two stages. The service first gives a record and a URL for the
 * data, and the record then makes a signed address for the root document. `createFromKey` runs the
 * first stage and hands out a source once `tilesetUrl` is set. The second stage is in `getFiles`,
 * which throws without a record, so `queryRealityData` has to succeed before documents or tiles
 * are read. Record and URL stay once they are known, while the signed address is renewed when it
 * expires.
 */
import {
  DefaultSupportedTypes,
  RealityDataProvider,
  type RealityDataSourceKey,
} from "#common/display/RealityDataSourceKey.ts";
import { Logger } from "#core/logging/Logger.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { FrontendLoggerCategory } from "#frontend/services/FrontendLoggerCategory.ts";
import { FetchedRealityData } from "./FetchedRealityData.ts";
import { isValidSASToken } from "./isValidSASToken.ts";
import type { RealityDataAccess, RealityDataRecord } from "./RealityDataAccess.ts";
import type { RealityDataSource, SpatialLocationAndExtents } from "./RealityDataSource.ts";
import { realityServices } from "./realityServices.ts";
import { TilesetFiles } from "./TilesetFiles.ts";

/** Reality data that the cloud keeps for projects. */
export class RealityDataSourcePelloraImpl extends FetchedRealityData {
  private readonly realityDataId: string;
  private record: RealityDataRecord | undefined;
  private tilesetUrl: string | undefined;
  /** The signed address of the root document. Others are relative to it. */
  private rootUrl: Promise<URL> | undefined;

  private constructor(key: RealityDataSourceKey) {
    super(key);
    this.realityDataId = key.id;
  }

  /** Resolves to `undefined` for another provider's key, and when the service doesn't give the data. */
  static async createFromKey(
    key: RealityDataSourceKey,
    daxelId: string | undefined,
  ): Promise<RealityDataSource | undefined> {
    if (key.provider !== RealityDataProvider.Pellora) return undefined;
    const source = new RealityDataSourcePelloraImpl(key);
    // Failures of `queryRealityData` end up in the catch below, and the URL is then not asked for.
    // `getServiceUrl` logs a failing request itself and returns normally, but a missing
    // `RealityDataAccess` throws from there as well.
    try {
      await source.queryRealityData(daxelId);
      await source.getServiceUrl(daxelId);
    } catch (error) {
      Logger.logWarning(FrontendLoggerCategory.RealityData, `Reality data ${key.id} can't be had: ${error}`);
    }
    // The URL decides, not the record: when nobody is signed in, the query returns quietly and a
    // source may come out without a record.
    return source.tilesetUrl === undefined ? undefined : source;
  }

  get realityDataType(): string | undefined {
    return this.record?.type;
  }

  /** Does nothing while nobody is signed in. */
  async queryRealityData(daxelId: string | undefined): Promise<void> {
    // A failed request leaves `record` unset, so a later call asks again.
    if (this.record) return;
    const token = await getAccessToken();
    if (!token || !this.realityDataId) return;
    // `||` lets an empty `daxelId` fall back to that of the key, as `undefined` does.
    this.record = await expectAccess().getRealityData(token, daxelId || this.key.daxelId, this.realityDataId);
  }

  override async getServiceUrl(daxelId?: string): Promise<string | undefined> {
    if (this.tilesetUrl !== undefined) return this.tilesetUrl;
    // Stands outside the try block, so that a missing implementation reaches the caller instead of
    // being logged as a failed request.
    const access = expectAccess();
    try {
      this.tilesetUrl = await access.getRealityDataUrl(daxelId || this.key.daxelId, this.realityDataId);
    } catch (error) {
      const message = `Error getting URL from Pellora using realityDataId=${this.realityDataId} and daxelId=${daxelId}`;
      Logger.logError(FrontendLoggerCategory.RealityData, message, { error: String(error) });
    }
    return this.tilesetUrl;
  }

  override async getRootDocument(): Promise<unknown> {
    // Tested ahead of `getFiles`, which would throw for lack of a record. `undefined` tells the
    // tree's creator to make no tree.
    if (!(await getAccessToken())) return undefined;
    const files = await this.getFiles();
    return files.fetchJson(files.baseUrl.href);
  }

  override async getBlobUrl(): Promise<string | undefined> {
    if (!(await getAccessToken())) return undefined;
    return (await this.getFiles()).baseUrl.href;
  }

  /** Asks for another signature when that of the addresses has run out. */
  protected override async getFiles(): Promise<TilesetFiles> {
    const known = await this.rootUrl;
    // An address without an `se` parameter has no end date and is used again without a check. One
    // that has it is used again while `isValidSASToken` accepts it, and is otherwise replaced
    // below.
    if (known && (!known.searchParams.has("se") || isValidSASToken(known.href))) return new TilesetFiles(known);
    const { record } = this;
    if (!record) throw new Error("Reality Data not defined");
    const { rootDocument } = record;
    if (!rootDocument) throw new Error(`Root document not defined for reality data: ${record.id}`);
    // The promise is stored before it settles, so calls that find it wait for the same request.
    this.rootUrl = getAccessToken().then((token) => record.getBlobUrl(token, rootDocument));
    // A failure counts for those who wait now, not for those who ask later.
    this.rootUrl.catch(() => {
      this.rootUrl = undefined;
    });
    const url = await this.rootUrl;
    // The service says where it keeps them.
    AppServices.mapLayerFormatRegistry.servers.allow(url.href);
    return new TilesetFiles(url);
  }

  override async getSpatialLocationAndExtents(): Promise<SpatialLocationAndExtents | undefined> {
    // Data of this type get no location, and the inherited way of finding one isn't tried.
    return this.realityDataType === DefaultSupportedTypes.TMR ? undefined : super.getSpatialLocationAndExtents();
  }
}

async function getAccessToken(): Promise<string> {
  // A missing `getAccessToken` function and a missing token both become an empty string, which
  // callers take as "not signed in".
  return (await realityServices.getAccessToken?.()) ?? "";
}

function expectAccess(): RealityDataAccess {
  if (realityServices.access) return realityServices.access;
  throw new Error(
    "Missing an implementation of RealityDataAccess on VarnixApp, it is required to access reality data. Please provide an implementation to the VarnixApp.startup using VarnixAppOptions.realityDataAccess.",
  );
}
