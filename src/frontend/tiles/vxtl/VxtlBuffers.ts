import type { BufferViewProps } from "#common/tile/VxtlDocumentProps.ts";
import type { Bytes } from "./VxtlDocument.ts";

/** The binary body of a tile, and the stretches of it that the document names. */
export class VxtlBuffers {
  readonly binaryData: Bytes;
  private readonly views: Readonly<Record<string, BufferViewProps>>;

  constructor(binaryData: Bytes, views: Readonly<Record<string, BufferViewProps>> | undefined) {
    this.binaryData = binaryData;
    this.views = views ?? {};
  }

  /** Returns the bytes of a buffer view, without copying them; `undefined` if it is missing or empty. */
  find(id: unknown): Bytes | undefined {
    if (typeof id !== "string" || id === "" || !Object.hasOwn(this.views, id)) return undefined;
    const { byteOffset, byteLength } = this.views[id];
    const offset = Math.trunc(Number(byteOffset));
    const length = Math.trunc(Number(byteLength));
    if (!(offset >= 0 && length > 0 && offset < this.binaryData.length)) return undefined;
    return this.binaryData.subarray(offset, offset + length);
  }

  /** Returns a buffer view as 32-bit floats; bytes that make no whole number are left out. */
  findFloats(id: unknown): Float32Array<ArrayBuffer> | undefined {
    const bytes = this.find(id);
    if (!bytes) return undefined;
    const aligned = bytes.byteOffset % 4 === 0 ? bytes : bytes.slice();
    return new Float32Array(aligned.buffer, aligned.byteOffset, aligned.byteLength >> 2);
  }

  /** Returns a buffer view as 32-bit words; bytes that make no whole word are left out. */
  findWords(id: unknown): Uint32Array<ArrayBuffer> | undefined {
    const bytes = this.find(id);
    if (!bytes) return undefined;
    const aligned = bytes.byteOffset % 4 === 0 ? bytes : bytes.slice();
    return new Uint32Array(aligned.buffer, aligned.byteOffset, aligned.byteLength >> 2);
  }
}
