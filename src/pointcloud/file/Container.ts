import { ABufferInStream, BytesOutStream } from "#pointcloud/base/ABufferInStream.ts";
import { ALong } from "#pointcloud/base/ALong.ts";
import { ASystem } from "#pointcloud/base/ASystem.ts";
import { LittleEndian } from "#pointcloud/base/LittleEndian.ts";
import { FileAccess, type FileStorage } from "./FileStorage.ts";

/** A part of a container file, by its name. */
export interface ContainerPart {
  readonly name: string;
  readonly fileAccess: FileAccess;
  readonly offset: ALong;
  readonly size: number;
}

/** Format, version and length of the table. */
const headerSize = 12;
/** Files of other versions are refused. */
const version = 1;
/** In bytes. A file that says more is damaged. */
const maxTableSize = 64 * 1024;

/** Several parts in one file. It begins with the name of its format, and a table that says where the parts are. */
export class Container {
  private readonly parts: readonly ContainerPart[];

  private constructor(parts: readonly ContainerPart[]) {
    this.parts = parts;
  }

  /** Reads the table. Throws if the file isn't of that format. */
  static async read(fileStorage: FileStorage, fileName: string, format: string): Promise<Container> {
    const length = await fileStorage.getFileLength(fileName);
    const isThere = length.isLargerThanOrEqualTo(ALong.fromInt(headerSize));
    ASystem.assert0(isThere, `There is no ${format} file at ${withoutQuery(fileName)}`);
    const header = await readPart(fileStorage, fileName, ALong.ZERO, headerSize);
    const found = String.fromCharCode(...header.subarray(0, 4));
    ASystem.assert0(found === format, `${withoutQuery(fileName)} is not a ${format} file`);
    const foundVersion = LittleEndian.readBufferInteger(header, 4);
    ASystem.assert0(foundVersion === version, `${format} files of version ${foundVersion} need a newer program`);
    const size = LittleEndian.readBufferInteger(header, 8);
    ASystem.assert0(size > 0 && size <= maxTableSize, `The table of a ${format} file is damaged`);
    const table = await readPart(fileStorage, fileName, ALong.fromInt(headerSize), size);
    const stream = new ABufferInStream(table, 0, size);
    const fileAccess = new FileAccess(fileStorage, fileName, length);
    const parts: ContainerPart[] = [];
    for (let i = LittleEndian.readStreamInteger(stream); i > 0; i--) {
      const name = LittleEndian.readStreamString(stream) ?? "";
      const offset = LittleEndian.readStreamLong(stream);
      const partSize = LittleEndian.readStreamLong(stream);
      const isWithin =
        !offset.isNegative() && !partSize.isNegative() && length.isLargerThanOrEqualTo(offset.add(partSize));
      ASystem.assert0(isWithin, `Part "${name}" of a ${format} file is cut short`);
      parts.push({ name, fileAccess, offset, size: partSize.toNumber() });
    }
    return new Container(parts);
  }

  /** Throws if there is none. */
  getPart(name: string): ContainerPart {
    const part = this.parts.find((own) => own.name === name);
    ASystem.assert0(part !== undefined, `The file has no part "${name}"`);
    return part;
  }
}

async function readPart(storage: FileStorage, fileName: string, offset: ALong, size: number) {
  const bytes = await storage.readFilePart(fileName, offset, size);
  ASystem.assert0(bytes !== undefined, `${withoutQuery(fileName)} can't be read`);
  return bytes;
}

/** Reads a range of a part. */
export async function readFromPart({ fileAccess, offset, size }: ContainerPart, at: number, length: number) {
  ASystem.assert0(at >= 0 && length >= 0 && at + length <= size, "A point cloud refers to data beyond its end");
  return readPart(fileAccess.fileStorage, fileAccess.getFileName(), offset.addInt(at), length);
}

/** The query of an address may hold a key. */
function withoutQuery(fileName: string): string {
  return fileName.replace(/\?.*$/, "");
}

/** Puts the parts together. Those of points come last, so that all others lie at the beginning. */
export function writeContainer(
  format: string,
  parts: readonly { name: string; bytes: Uint8Array }[],
): Uint8Array<ArrayBuffer> {
  const writeTable = (tableSize: number) => {
    const table = new BytesOutStream();
    LittleEndian.writeStreamInteger(table, parts.length);
    let offset = headerSize + tableSize;
    for (const { name, bytes } of parts) {
      LittleEndian.writeStreamString(table, name);
      LittleEndian.writeStreamLong(table, ALong.fromInt(offset));
      LittleEndian.writeStreamLong(table, ALong.fromInt(bytes.length));
      offset += bytes.length;
    }
    return { table: table.toBytes(), length: offset };
  };
  const { table, length } = writeTable(writeTable(0).table.length);
  const file = new Uint8Array(length);
  for (let i = 0; i < format.length; i++) file[i] = format.charCodeAt(i);
  LittleEndian.writeBufferInteger(file, 4, version);
  LittleEndian.writeBufferInteger(file, 8, table.length);
  file.set(table, headerSize);
  let offset = headerSize + table.length;
  for (const { bytes } of parts) {
    file.set(bytes, offset);
    offset += bytes.length;
  }
  return file;
}
