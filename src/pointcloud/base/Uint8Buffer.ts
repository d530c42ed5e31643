/*
 * Presents a stretch of a byte array under the same methods as the buffer of two-byte numbers,
 * with index 0 at `byteOffset`. Reads and writes go straight to the shared array.
 */
import { LittleEndian } from "./LittleEndian.ts";

/** A part of a buffer as bytes. */
export class Uint8Buffer {
  static readonly BYTES_PER_ELEMENT = 1;
  private readonly buffer: Uint8Array<ArrayBuffer>;
  private readonly byteOffset: number;
  private readonly count: number;

  constructor(buffer: Uint8Array<ArrayBuffer>, byteOffset: number, count: number) {
    this.buffer = buffer;
    this.byteOffset = byteOffset;
    this.count = count;
  }

  static wrap(buffer: Uint8Array<ArrayBuffer>): Uint8Buffer {
    return new Uint8Buffer(buffer, 0, buffer.length);
  }

  size(): number {
    return this.count;
  }

  getBuffer(): Uint8Array<ArrayBuffer> {
    // The whole array, not just the part from `byteOffset` on.
    return this.buffer;
  }

  /** Shares the memory of the buffer. */
  toNativeBuffer(): Uint8Array<ArrayBuffer> {
    return this.buffer.subarray(this.byteOffset, this.byteOffset + this.count);
  }

  get(index: number): number {
    // The index isn't compared with `count`; callers keep it below `size()`.
    return LittleEndian.readBufferByte(this.buffer, this.byteOffset + index);
  }

  set(index: number, value: number): void {
    // The array keeps the lowest eight bits, so 256 is stored as 0.
    LittleEndian.writeBufferByte(this.buffer, this.byteOffset + index, value);
  }
}
