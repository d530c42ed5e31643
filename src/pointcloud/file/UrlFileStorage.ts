import { Logger } from "#core/logging/Logger.ts";
import { ALong } from "#pointcloud/base/ALong.ts";
import { StringMap } from "#pointcloud/base/StringMap.ts";
import { Downloader } from "./Downloader.ts";
import { type FileRange, FileStorage } from "./FileStorage.ts";

/** Parts that are no further apart are fetched with what lies between them. */
const maxGap = 32 * 1024;
/** The largest part that one request asks for, unless a single range is larger. */
const maxRequestSize = 8 * 1024 * 1024;

/** Files on the web, by their addresses. Their servers have to answer requests for ranges of bytes. */
export class UrlFileStorage extends FileStorage {
  private readonly getUrl: (fileName: string) => Promise<string>;
  private numRequests = 0;
  private numBytes = 0;

  /** @param getUrl returns the address to ask now, for those that expire */
  constructor(getUrl: (fileName: string) => Promise<string> = async (fileName) => fileName) {
    super();
    this.getUrl = getUrl;
  }

  override async getFileLength(fileName: string): Promise<ALong> {
    const headers = new StringMap<string>();
    await getDownloader().downloadBytes("HEAD", await this.getUrl(fileName), undefined, undefined, undefined, headers);
    const length = Number(headers.get("content-length") ?? Number.NaN);
    return Number.isSafeInteger(length) ? ALong.fromInt(length) : ALong.MINUS_ONE;
  }

  override async readFilePart(fileName: string, offset: ALong, size: number): Promise<Uint8Array<ArrayBuffer>> {
    const start = offset.toNumber();
    if (size === 0) return new Uint8Array();
    const headers = new StringMap<string>();
    headers.set("Range", `bytes=${start}-${start + size - 1}`);
    const bytes = await getDownloader().downloadBytes("GET", await this.getUrl(fileName), headers);
    this.numRequests++;
    this.numBytes += bytes?.length ?? 0;
    // Some servers send the whole file.
    const part = bytes && bytes.length > size ? bytes.slice(start, start + size) : bytes;
    if (part?.length !== size) throw new Error(`Bytes ${start} to ${start + size} of a point cloud are missing`);
    return part;
  }

  override async readFileParts(
    fileName: string,
    ranges: readonly FileRange[],
  ): Promise<readonly Uint8Array<ArrayBuffer>[]> {
    const parts = new Array<Uint8Array<ArrayBuffer>>(ranges.length);
    await Promise.all(
      joinRanges(ranges).map(async ({ start, end, indices }) => {
        const bytes = await this.readFilePart(fileName, ALong.fromInt(start), end - start);
        for (const index of indices) {
          const low = ranges[index].offset.toNumber() - start;
          // Copies, so that one part in use doesn't keep the others in memory.
          parts[index] = indices.length === 1 ? bytes : bytes.slice(low, low + ranges[index].size);
        }
      }),
    );
    return parts;
  }

  override printStatistics(clear: boolean): void {
    Logger.logInfo("pointcloud.UrlFileStorage", `${this.numRequests} requests, ${this.numBytes} bytes`);
    if (clear) this.numRequests = this.numBytes = 0;
  }
}

function getDownloader(): Downloader {
  if (!Downloader.INSTANCE) throw new Error("Point clouds can't reach the web: Downloader.INSTANCE isn't set");
  return Downloader.INSTANCE;
}

/** Puts ranges that lie near each other together. */
function joinRanges(ranges: readonly FileRange[]): { start: number; end: number; indices: number[] }[] {
  const sorted = ranges
    .map(({ offset, size }, index) => ({ start: offset.toNumber(), end: offset.toNumber() + size, index }))
    .sort((a, b) => a.start - b.start);
  const joined: { start: number; end: number; indices: number[] }[] = [];
  for (const { start, end, index } of sorted) {
    const last = joined.at(-1);
    if (last && start <= last.end + maxGap && end - last.start <= maxRequestSize) {
      last.end = Math.max(last.end, end);
      last.indices.push(index);
    } else joined.push({ start, end, indices: [index] });
  }
  return joined;
}
