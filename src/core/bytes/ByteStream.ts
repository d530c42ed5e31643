/**
 * A read position in an array of little-endian data. Reading past the end is no error: it gives 0 and moves on,
 * so that a reader may check `isPastTheEnd` once after many reads.
 */
export class ByteStream {
  readonly length: number;
  /** Where the next read begins. */
  curPos = 0;
  private readonly bytes: Uint8Array;
  private readonly view: DataView;

  private constructor(bytes: Uint8Array) {
    this.bytes = bytes;
    this.view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
    this.length = bytes.byteLength;
  }

  /** Reads the very bytes given, not a copy. */
  static fromUint8Array(bytes: Uint8Array): ByteStream {
    return new ByteStream(bytes);
  }

  /** The buffer beneath the bytes, which may hold more than them. */
  get arrayBuffer(): ArrayBufferLike {
    return this.bytes.buffer;
  }

  get remainingLength(): number {
    return this.length - this.curPos;
  }

  get isAtTheEnd(): boolean {
    return this.curPos === this.length;
  }

  get isPastTheEnd(): boolean {
    return this.curPos > this.length;
  }

  advance(count: number): void {
    this.curPos += count;
  }

  /** The next bytes, as a view; fewer when there are not that many left. */
  nextBytes(count: number): Uint8Array {
    const start = this.skip(count);
    return this.bytes.subarray(start, start + count);
  }

  readUint8(): number {
    const start = this.skip(1);
    return this.isPastTheEnd ? 0 : this.view.getUint8(start);
  }

  readUint32(): number {
    const start = this.skip(4);
    return this.isPastTheEnd ? 0 : this.view.getUint32(start, true);
  }

  /** Moves on and returns where it was. */
  private skip(count: number): number {
    const start = this.curPos;
    this.curPos = start + count;
    return start;
  }
}
