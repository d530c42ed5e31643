/** Bytes one after the other. */
export interface InStream {
  /** Returns the next byte, or -1 at the end. */
  read(): number;
}

export interface OutStream {
  write(byte: number): void;
}

/** Reads a part of a buffer. */
export class ABufferInStream implements InStream {
  private readonly buffer: Uint8Array;
  private readonly offset: number;
  private readonly size: number;
  private position: number;

  constructor(buffer: Uint8Array, offset: number, size: number) {
    this.buffer = buffer;
    this.offset = offset;
    this.size = size;
    this.position = offset;
  }

  getOffset(): number {
    return this.offset;
  }

  getSize(): number {
    return this.size;
  }

  /** Counted from the beginning of the buffer. */
  getPosition(): number {
    return this.position;
  }

  read(): number {
    return this.position < this.offset + this.size ? this.buffer[this.position++] : -1;
  }
}

/** Collects what is written. */
export class BytesOutStream implements OutStream {
  private bytes = new Uint8Array(256);
  private _length = 0;

  /** How much was written so far. */
  get length(): number {
    return this._length;
  }

  write(byte: number): void {
    if (this._length === this.bytes.length) {
      const grown = new Uint8Array(2 * this.length);
      grown.set(this.bytes);
      this.bytes = grown;
    }
    this.bytes[this._length++] = byte;
  }

  toBytes(): Uint8Array<ArrayBuffer> {
    return this.bytes.slice(0, this._length);
  }
}
