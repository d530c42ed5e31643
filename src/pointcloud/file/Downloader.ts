import type { StringMap } from "#pointcloud/base/StringMap.ts";

/** Reaches the web for point clouds. The page sets `INSTANCE` when it starts. */
export class Downloader {
  static INSTANCE: Downloader | undefined;

  /** @param responseHeaders gets the headers of the answer, by their names in lower case */
  async downloadBytes(
    _method: string,
    _url: string,
    _requestHeaders?: StringMap<string>,
    _postText?: string,
    _postData?: Uint8Array<ArrayBuffer>,
    _responseHeaders?: StringMap<string>,
  ): Promise<Uint8Array<ArrayBuffer> | undefined> {
    return undefined;
  }

  async downloadText(
    _method: string,
    _url: string,
    _requestHeaders?: StringMap<string>,
    _postText?: string,
    _postData?: Uint8Array<ArrayBuffer>,
    _responseHeaders?: StringMap<string>,
  ): Promise<string | undefined> {
    return undefined;
  }

  async downloadText2(_url: string): Promise<string | undefined> {
    return undefined;
  }
}
