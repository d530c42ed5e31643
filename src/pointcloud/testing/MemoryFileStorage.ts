/*
 * Keeps whole files in a map by name, so that code written for FileStorage can run without a disk
 * or a server.
 */
import { ALong } from "#pointcloud/base/ALong.ts";
import { type FileRange, FileStorage } from "#pointcloud/file/FileStorage.ts";

/** Files in memory. */
export class MemoryFileStorage extends FileStorage {
  private readonly files = new Map<string, Uint8Array>();

  override async getFileLength(fileName: string): Promise<ALong> {
    // An absent file gives -1, an empty one 0.
    return ALong.fromInt(this.files.get(fileName)?.length ?? -1);
  }

  override async readFilePart(fileName: string, offset: ALong, size: number): Promise<Uint8Array<ArrayBuffer>> {
    const start = offset.toNumber();
    const file = this.files.get(fileName);
    // Without this check subarray would quietly return fewer bytes: 4 bytes at 8 of a 10-byte file
    // would give 2.
    if (!file || start + size > file.length) throw new Error(`"${fileName}" has no ${size} bytes at ${start}`);
    return Uint8Array.from(file.subarray(start, start + size));
  }

  override readFileParts(fileName: string, ranges: readonly FileRange[]): Promise<readonly Uint8Array<ArrayBuffer>[]> {
    // Results keep the order of the ranges; one bad range rejects them all.
    return Promise.all(ranges.map(({ offset, size }) => this.readFilePart(fileName, offset, size)));
  }

  override async writeFile(fileName: string, content: Uint8Array): Promise<void> {
    this.files.set(fileName, content);
  }
}
