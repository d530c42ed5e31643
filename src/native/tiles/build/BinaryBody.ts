import type { BufferViewProps } from "#common/tile/VxtlDocumentProps.ts";

/** The binary chunk of a tile before it is written: stretches of bytes, each with a name. */
export class BinaryBody {
  readonly bufferViews: Record<string, BufferViewProps> = {};
  readonly parts: Uint8Array[] = [];
  /** In bytes; a multiple of 4. */
  length = 0;

  /** Returns the name of the buffer view. The bytes aren't copied, and must not change until the tile is written. */
  add(bytes: Uint8Array): string {
    const name = `b${this.parts.length}`;
    this.parts.push(bytes);
    this.bufferViews[name] = { byteOffset: this.length, byteLength: bytes.length };
    this.length += (bytes.length + 3) & ~3;
    return name;
  }

  /** Copies all parts. */
  writeTo(target: Uint8Array, offset: number): void {
    let at = offset;
    for (const part of this.parts) {
      target.set(part, at);
      at += (part.length + 3) & ~3;
    }
  }
}
