import type { VarnixRpcProps } from "#common/element/VarnixRpcProps.ts";
import { getTileObjectReference, type ObjectReference } from "#common/tile/getTileObjectReference.ts";

/** Where an object lies in a store, and how to get at it. */
export interface CloudTransferInput {
  readonly transferType: "buffer" | "local" | "stream";
  /** Either the address of the object itself … */
  readonly url?: string;
  /** … or its name, with the address of the store. */
  readonly reference?: ObjectReference;
  readonly transferConfig?: { readonly baseUrl: string; readonly authentication?: string };
  readonly signal?: AbortSignal;
}

/** A store of files on the internet, as far as tiles need it. */
export interface CloudStorage {
  download(input: CloudTransferInput): Promise<Uint8Array | undefined>;
}

/** Fetches from a store by HTTP. It can't write to one. */
export class FetchCloudStorage implements CloudStorage {
  async download(input: CloudTransferInput): Promise<Uint8Array> {
    if (input.transferType === "stream") throw new Error("Method not implemented.");
    const response = await fetch(getUrl(input), { signal: input.signal });
    if (!response.ok) throw new Error(response.statusText || `The store answered with status ${response.status}`);
    return new Uint8Array(await response.arrayBuffer());
  }

  async upload(): Promise<never> {
    throw new Error("Method not implemented.");
  }

  async uploadInMultipleParts(): Promise<never> {
    throw new Error("Method not implemented.");
  }
}

function getUrl({ url, reference, transferConfig }: CloudTransferInput): string {
  if (url !== undefined) return url;
  if (!transferConfig?.authentication) throw new Error("authentication missing in transferConfig");
  if (!reference) throw new Error("A download needs a URL or the name of an object");
  const { baseDirectory, relativeDirectory, objectName } = reference;
  const key = [baseDirectory, ...(relativeDirectory ? [relativeDirectory] : []), objectName].join("/");
  return `${transferConfig.baseUrl}/${key}?${transferConfig.authentication}`;
}

/** Where the store of a model's finished tiles is; `undefined` if the model has none. */
export type GetTransferConfig = (
  token: VarnixRpcProps,
  varnixId: string,
) => Promise<CloudTransferInput["transferConfig"] | undefined>;

/** Finished tiles in a store on the internet, where the backend puts them. */
export class TileStorage {
  private readonly storage: CloudStorage;
  private readonly getTransferConfig: GetTransferConfig;
  private readonly transferConfigs = new Map<string, ReturnType<GetTransferConfig>>();

  constructor(getTransferConfig: GetTransferConfig, storage: CloudStorage = new FetchCloudStorage()) {
    this.storage = storage;
    this.getTransferConfig = getTransferConfig;
  }

  /** Fetches a tile; `undefined` if the store doesn't have it or can't be reached. */
  async downloadTile(
    token: VarnixRpcProps,
    varnixId: string,
    changesetId: string | undefined,
    treeId: string,
    contentId: string,
    guid?: string,
  ): Promise<Uint8Array | undefined> {
    const transferConfig = await this.findTransferConfig(token, varnixId);
    if (!transferConfig) return undefined;
    const reference = getTileObjectReference(varnixId, changesetId, treeId, contentId, guid);
    try {
      return await this.storage.download({ transferType: "buffer", reference, transferConfig });
    } catch {
      // The backend makes the tile then.
      return undefined;
    }
  }

  private findTransferConfig(token: VarnixRpcProps, varnixId: string): ReturnType<GetTransferConfig> {
    let config = this.transferConfigs.get(varnixId);
    if (!config) {
      config = this.getTransferConfig(token, varnixId).catch(() => {
        this.transferConfigs.delete(varnixId);
        return undefined;
      });
      this.transferConfigs.set(varnixId, config);
    }
    return config;
  }
}
