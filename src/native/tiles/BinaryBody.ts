import type { BufferViewProps } from "#common/tile/VxtlDocumentProps.ts";

/** The binary chunk of a tile while it is written: one stretch behind the other, each with a name. */
export class BinaryBody {
  readonly bufferViews: Record<string, BufferViewProps> = {};
  /** How much of `bytes` is in use; a multiple of 4. */
  length = 0;
  private bytes = new Uint8Array(1 << 16);
  private viewCount = 0;

  /** Copies the bytes. Returns the name of their buffer view. */
  add(bytes: Uint8Array): string {
    this.reserve(bytes.length);
    this.bytes.set(bytes, this.length);
    return this.finish(bytes.length);
  }

  /** Zeros to be filled until `finishWords`. */
  reserveWords(count: number): Uint32Array {
    this.reserve(4 * count);
    this.reservedLength = 4 * count;
    return new Uint32Array(this.bytes.buffer, this.length, count);
  }

  private reservedLength = 0;

  /** Returns the name of the buffer view of what was reserved. */
  finishWords(): string {
    return this.finish(this.reservedLength);
  }

  /** What was written, good until more is. */
  toBytes(): Uint8Array {
    return this.bytes.subarray(0, this.length);
  }

  private reserve(length: number): void {
    const needed = this.length + length + 3;
    if (needed <= this.bytes.length) return;
    const larger = new Uint8Array(Math.ceil(Math.max(needed, 2 * this.bytes.length) / 4) * 4);
    larger.set(this.toBytes());
    this.bytes = larger;
  }

  private finish(byteLength: number): string {
    const name = `b${this.viewCount++}`;
    this.bufferViews[name] = { byteOffset: this.length, byteLength };
    this.length += (byteLength + 3) & ~3;
    return name;
  }
}
