/*
 * Serves tilesets whose address is in the key itself or comes from the Orrery service. `findFiles`
 * turns the key into a `TilesetFiles`, and the other methods share its one stored promise, so the
 * address is worked out once per source. The subclass replaces just that step, with a fixed asset.
 * The root document is likewise fetched once and shared.
 */
import type { RealityDataSourceKey } from "#common/display/RealityDataSourceKey.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { FetchedRealityData } from "./FetchedRealityData.ts";
import { getOrreryAccessTokenAndEndpointUrl, OrreryIonAssetProvider } from "./OrreryIonAssetProvider.ts";
import type { RealityDataSource } from "./RealityDataSource.ts";
import { TilesetFiles } from "./TilesetFiles.ts";

/** Reality data at an address, which is the id of their key. */
export class RealityDataSourceTilesetUrlImpl extends FetchedRealityData {
  private files: Promise<TilesetFiles | undefined> | undefined;
  private rootDocument: Promise<unknown> | undefined;

  /** Resolves to `undefined` for a key without an address. */
  static async createFromKey(key: RealityDataSourceKey): Promise<RealityDataSource | undefined> {
    const source = new RealityDataSourceTilesetUrlImpl(key);
    return (await source.getServiceUrl()) === undefined ? undefined : source;
  }

  protected async findFiles(): Promise<TilesetFiles | undefined> {
    const { id } = this.key;
    // The order matters: an id that names an Orrery asset must go through the service to get its
    // real address and token. Other ids count if they are absolute URLs, so "tiles/tileset.json"
    // gives `undefined`.
    const asset = OrreryIonAssetProvider.parseOrreryUrl(id);
    if (asset) return createOrreryFiles(asset.id, asset.key);
    return URL.canParse(id) ? new TilesetFiles(new URL(id)) : undefined;
  }

  protected override async getFiles(): Promise<TilesetFiles> {
    this.files ??= this.findFiles();
    const files = await this.files;
    if (!files) throw new Error("The reality data have no address");
    return files;
  }

  /**
   * Uses the same lookup as `getFiles`, but reports a missing address as `undefined` where that
   * throws. `createFromKey` relies on this to reject a key.
   */
  override async getServiceUrl(): Promise<string | undefined> {
    this.files ??= this.findFiles();
    return (await this.files)?.baseUrl.href;
  }

  override getBlobUrl(): Promise<string | undefined> {
    return this.getServiceUrl();
  }

  override getRootDocument(): Promise<unknown> {
    this.rootDocument ??= this.getFiles().then((files) => files.fetchJson(files.baseUrl.href));
    return this.rootDocument;
  }
}

/** The buildings of the whole earth. */
export class RealityDataSourceOrreryIonAssetImpl extends RealityDataSourceTilesetUrlImpl {
  /**
   * Repeats the inherited method because that one names its own class after `new`. The registry
   * passes these functions on detached, so `this` can't stand for the class here.
   */
  static override async createFromKey(key: RealityDataSourceKey): Promise<RealityDataSource | undefined> {
    const source = new RealityDataSourceOrreryIonAssetImpl(key);
    return (await source.getServiceUrl()) === undefined ? undefined : source;
  }

  protected override findFiles(): Promise<TilesetFiles | undefined> {
    // The id of the key plays no part in the choice of asset.
    return createOrreryFiles(OrreryIonAssetProvider.osmBuildingId);
  }
}

async function createOrreryFiles(assetId: number | string, key?: string): Promise<TilesetFiles | undefined> {
  const { url, token } = await getOrreryAccessTokenAndEndpointUrl(assetId, key);
  if (!url || !URL.canParse(url)) return undefined;
  // The service says where it keeps them.
  AppServices.mapLayerFormatRegistry.servers.allow(url);
  // The token travels as a header with the files. Without one, no `authorization` header is set.
  return new TilesetFiles(new URL(url), token ? { authorization: `Bearer ${token}` } : {});
}
