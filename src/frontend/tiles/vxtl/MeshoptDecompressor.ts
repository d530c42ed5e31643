import { createIndexArray, type IndexArray } from "#common/render/table/VertexIndices.ts";
import type { Bytes } from "./VxtlDocument.ts";

type Decoder = typeof import("meshoptimizer/decoder")["MeshoptDecoder"];

/** Unpacks what the meshoptimizer codec has packed. */
export class MeshoptDecompressor {
  private readonly decoder: Decoder;

  private constructor(decoder: Decoder) {
    this.decoder = decoder;
  }

  /** Loads the codec, which most tiles do without. `undefined` if it can't run here. */
  static async load(): Promise<MeshoptDecompressor | undefined> {
    try {
      const { MeshoptDecoder } = await import("meshoptimizer/decoder");
      if (!MeshoptDecoder.supported) return undefined;
      await MeshoptDecoder.ready;
      return new MeshoptDecompressor(MeshoptDecoder);
    } catch {
      return undefined;
    }
  }

  /** Unpacks this many texels of 4 bytes. Throws for damaged data. */
  decodeVertices(numTexels: number, bytes: Uint8Array): Bytes {
    checkSize(numTexels, 4, bytes);
    const texels = new Uint8Array(numTexels * 4);
    this.decoder.decodeVertexBuffer(texels, numTexels, 4, bytes);
    return texels;
  }

  /** Unpacks a buffer view of a glTF document. `mode` and `filter` are named as there. Throws for damaged data. */
  decodeBufferView(count: number, stride: number, bytes: Uint8Array, mode: string, filter?: string): Bytes {
    checkSize(count, stride, bytes);
    const data = new Uint8Array(count * stride);
    this.decoder.decodeGltfBuffer(data, count, stride, bytes, mode, filter);
    return data;
  }

  /** Unpacks this many vertices into the beginning of a table. Throws for damaged data. */
  decodeVerticesInto(table: Uint8Array, count: number, bytesPerVertex: number, bytes: Uint8Array): void {
    checkSize(count, bytesPerVertex, bytes);
    this.decoder.decodeVertexBuffer(table.subarray(0, count * bytesPerVertex), count, bytesPerVertex, bytes);
  }

  /** Unpacks this many indices of a table's vertices. Throws for damaged data. */
  decodeIndices(count: number, numVertices: number, bytes: Uint8Array): IndexArray {
    checkSize(count, 4, bytes);
    const indices = createIndexArray(count, numVertices);
    this.decoder.decodeIndexBuffer(new Uint8Array(indices.buffer), count, indices.BYTES_PER_ELEMENT, bytes);
    return indices;
  }
}

/** The codec writes at least 2 bits for 256 bytes. */
const maxRatio = 1024;
/** Bytes of the largest entry that the codec takes, and of the largest table that is unpacked. */
const maxStride = 256;
const maxBytes = 2 ** 30;

/** Throws for sizes that can't be right. The codec would run out of memory, and unpack nothing any more. */
function checkSize(count: number, stride: number, { length }: Uint8Array): void {
  const areNumbersRight = Number.isInteger(count) && count >= 0 && Number.isInteger(stride) && stride > 0;
  if (areNumbersRight && stride <= maxStride && count * stride <= Math.min(length * maxRatio, maxBytes)) return;
  throw new Error(`${length} packed bytes can't hold ${count} elements of ${stride} bytes`);
}
