import { ALong } from "#pointcloud/base/ALong.ts";

/** A part of a file. */
export interface FileRange {
  readonly offset: ALong;
  readonly size: number;
}

/** Where files are. This one has none: each kind of storage extends it. */
export class FileStorage {
  /** Resolves to -1 when there is no such file. */
  async getFileLength(_fileName: string): Promise<ALong> {
    return ALong.MINUS_ONE;
  }

  async readFilePart(_fileName: string, _offset: ALong, _size: number): Promise<Uint8Array<ArrayBuffer> | undefined> {
    return undefined;
  }

  /** Reads several parts at once, in the order asked for. */
  async readFileParts(
    _fileName: string,
    _ranges: readonly FileRange[],
  ): Promise<readonly Uint8Array<ArrayBuffer>[] | undefined> {
    return undefined;
  }

  async writeFile(_fileName: string, _content: Uint8Array): Promise<void> {}

  async close(): Promise<void> {}

  /** Logs what was read so far, and counts again if `clear` is set. */
  printStatistics(_clear: boolean): void {}
}

/** One file of a storage. */
export class FileAccess {
  readonly fileStorage: FileStorage;
  private readonly fileName: string;
  private readonly fileLength: ALong;

  constructor(fileStorage: FileStorage, fileName: string, fileLength: ALong) {
    this.fileStorage = fileStorage;
    this.fileName = fileName;
    this.fileLength = fileLength;
  }

  getFileName(): string {
    return this.fileName;
  }

  getFileLength(): ALong {
    return this.fileLength;
  }

  async close(): Promise<void> {}
}
