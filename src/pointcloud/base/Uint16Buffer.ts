/*
 * Presents a stretch of a byte array as unsigned 16-bit numbers. `get` and `set` work byte by
 * byte, so they accept odd offsets and don't depend on the byte order of the platform, which the
 * native array uses.
 */
import { LittleEndian } from "./LittleEndian.ts";

/** A part of a buffer as numbers of two bytes. */
export class Uint16Buffer {
  static readonly BYTES_PER_ELEMENT = 2;
  private readonly buffer: Uint8Array<ArrayBuffer>;
  private readonly byteOffset: number;
  private readonly count: number;

  constructor(buffer: Uint8Array<ArrayBuffer>, byteOffset: number, count: number) {
    this.buffer = buffer;
    this.byteOffset = byteOffset;
    this.count = count;
  }

  static wrap(buffer: Uint8Array<ArrayBuffer>): Uint16Buffer {
    // A last odd byte is left out: 5 bytes give 2 numbers.
    return new Uint16Buffer(buffer, 0, Math.floor(buffer.length / 2));
  }

  size(): number {
    return this.count;
  }

  getBuffer(): Uint8Array<ArrayBuffer> {
    return this.buffer;
  }

  /** Shares the memory of the buffer, unless that lies at an odd address. */
  toNativeBuffer(): Uint16Array<ArrayBuffer> {
    // The byte array may itself start inside a larger `ArrayBuffer`, so both offsets count.
    const start = this.buffer.byteOffset + this.byteOffset;
    if (start % 2 === 0) return new Uint16Array(this.buffer.buffer, start, this.count);
    // `Uint16Array` throws on an odd offset, hence the copy. Writes to it don't reach the buffer.
    return new Uint16Array(this.buffer.buffer.slice(start, start + 2 * this.count));
  }

  get(index: number): number {
    return LittleEndian.readBufferShort(this.buffer, this.byteOffset + 2 * index);
  }

  set(index: number, value: number): void {
    LittleEndian.writeBufferShort(this.buffer, this.byteOffset + 2 * index, value);
  }
}
