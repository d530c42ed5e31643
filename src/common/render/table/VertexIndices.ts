/** Indices as graphics cards take them. */
export type IndexArray = Uint16Array<ArrayBuffer> | Uint32Array<ArrayBuffer>;

/** Indices of vertices in 3 bytes each, the lowest first. */
export class VertexIndices {
  readonly data: Uint8Array<ArrayBuffer>;

  /** Keeps the bytes themselves. */
  constructor(data: Uint8Array<ArrayBuffer>) {
    this.data = data;
  }

  static fromArray(indices: ArrayLike<number>): VertexIndices {
    const data = new Uint8Array(indices.length * 3);
    for (let i = 0; i < indices.length; i++) encodeIndex(indices[i], data, i * 3);
    return new VertexIndices(data);
  }

  /** Packs indices unless they are packed. */
  static pack(indices: Uint8Array<ArrayBuffer> | IndexArray): VertexIndices {
    return indices instanceof Uint8Array ? new VertexIndices(indices) : VertexIndices.fromArray(indices);
  }

  get length(): number {
    return Math.floor(this.data.length / 3);
  }

  decodeIndex(at: number): number {
    const byte = at * 3;
    return this.data[byte] | (this.data[byte + 1] << 8) | (this.data[byte + 2] << 16);
  }

  /** Returns all indices, in 16 bits each where the largest index allows it. */
  decodeIndices(numVertices: number): IndexArray {
    const { data, length } = this;
    const indices = createIndexArray(length, numVertices);
    for (let i = 0, byte = 0; i < length; i++, byte += 3) {
      indices[i] = data[byte] | (data[byte + 1] << 8) | (data[byte + 2] << 16);
    }
    return indices;
  }
}

export function createIndexArray(length: number, numVertices: number): IndexArray {
  return numVertices <= 0xffff ? new Uint16Array(length) : new Uint32Array(length);
}

/** Writes an index to 3 bytes. */
export function encodeIndex(index: number, bytes: Uint8Array, at: number): void {
  bytes[at] = index & 0xff;
  bytes[at + 1] = (index >> 8) & 0xff;
  bytes[at + 2] = (index >> 16) & 0xff;
}
