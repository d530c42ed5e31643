import { resolveUrl } from "#frontend/tiles/gltf/resolveGltfResources.ts";
import { fetchRealityFile } from "./fetchRealityFile.ts";

/**
 * Fetches the files of a tileset. Addresses are relative to that of its root document, whose query, in which signatures
 * are, goes along with them, as do the headers: to no other host.
 */
export class TilesetFiles {
  readonly baseUrl: URL;
  private readonly headers: Readonly<Record<string, string>>;

  constructor(baseUrl: URL, headers: Readonly<Record<string, string>> = {}) {
    this.baseUrl = baseUrl;
    this.headers = headers;
  }

  async fetch(address: string): Promise<Response> {
    const url = resolveUrl(address, this.baseUrl);
    if (!url || !/^https?:$/.test(url.protocol)) throw new Error(`"${withoutQuery(address)}" is no address`);
    const isOwn = url.origin === this.baseUrl.origin;
    const response = await fetchRealityFile(url, isOwn ? { headers: new Headers(this.headers) } : {});
    if (!response.ok) throw new Error(`${withoutQuery(url.href)} answers ${response.status}`);
    return response;
  }

  async fetchBytes(address: string): Promise<Uint8Array> {
    return new Uint8Array(await (await this.fetch(address)).arrayBuffer());
  }

  async fetchJson(address: string): Promise<unknown> {
    return (await this.fetch(address)).json();
  }
}

/** Signatures don't belong into messages. */
const withoutQuery = (address: string) => address.replace(/\?.*$/, "");

/** Tells tiles from the documents of further tilesets. */
export function getContentType(url: string): "tile" | "tileset" {
  return /\.json$/i.test(url.replace(/[?#].*$/, "")) ? "tileset" : "tile";
}
