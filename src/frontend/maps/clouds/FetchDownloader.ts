/*
 * Fetches bytes or text over HTTP for the point cloud code. Both download methods go through
 * `send`, which builds the headers and throws unless the status is in the 200s, so a body is only
 * read from a successful answer. Response headers go into the caller's map before the body is
 * awaited.
 */
import { fetchRealityFile } from "#frontend/maps/reality/fetchRealityFile.ts";
import type { StringMap } from "#pointcloud/base/StringMap.ts";
import { Downloader } from "#pointcloud/file/Downloader.ts";

/** Loads point clouds from servers that people have allowed. Rejects when a server answers with an error. */
export class FetchDownloader extends Downloader {
  override async downloadBytes(
    method: string,
    url: string,
    requestHeaders?: StringMap<string>,
    postText?: string,
    postData?: Uint8Array<ArrayBuffer>,
    responseHeaders?: StringMap<string>,
  ): Promise<Uint8Array<ArrayBuffer>> {
    // The text wins if both bodies are given, even an empty one, as `??` passes over nothing but
    // null and undefined.
    const response = await send(method, url, requestHeaders, postText ?? postData);
    for (const [name, value] of response.headers) responseHeaders?.set(name, value);
    return new Uint8Array(await response.arrayBuffer());
  }

  override async downloadText(
    method: string,
    url: string,
    requestHeaders?: StringMap<string>,
    postText?: string,
    postData?: Uint8Array<ArrayBuffer>,
    responseHeaders?: StringMap<string>,
  ): Promise<string> {
    const response = await send(method, url, requestHeaders, postText ?? postData);
    for (const [name, value] of response.headers) responseHeaders?.set(name, value);
    return response.text();
  }

  override downloadText2(url: string): Promise<string> {
    return this.downloadText("GET", url);
  }
}

async function send(method: string, url: string, headers: StringMap<string> | undefined, body?: BodyInit) {
  // Without headers the whole chain gives undefined, from which `Headers` makes an empty set.
  const entries = headers?.keysArray().map((name): [string, string] => [name, headers.get(name) ?? ""]);
  const response = await fetchRealityFile(new URL(url), { method, body, headers: new Headers(entries) });
  // The query may hold a signature.
  if (!response.ok) throw new Error(`${url.replace(/\?.*$/, "")} answers ${response.status}`);
  return response;
}
