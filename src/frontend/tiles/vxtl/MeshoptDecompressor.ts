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

  /** Unpacks so many texels of 4 bytes. Throws for damaged data. */
  decodeVertices(numTexels: number, bytes: Uint8Array): Bytes {
    const texels = new Uint8Array(numTexels * 4);
    this.decoder.decodeVertexBuffer(texels, numTexels, 4, bytes);
    return texels;
  }

  /** Unpacks a buffer view of a glTF document. `mode` and `filter` are named as there. Throws for damaged data. */
  decodeBufferView(count: number, stride: number, bytes: Uint8Array, mode: string, filter?: string): Bytes {
    const data = new Uint8Array(count * stride);
    this.decoder.decodeGltfBuffer(data, count, stride, bytes, mode, filter);
    return data;
  }

  /** Unpacks so many vertices into the beginning of a table. Throws for damaged data. */
  decodeVerticesInto(table: Uint8Array, count: number, bytesPerVertex: number, bytes: Uint8Array): void {
    this.decoder.decodeVertexBuffer(table.subarray(0, count * bytesPerVertex), count, bytesPerVertex, bytes);
  }

  /** Unpacks so many indices of a table's vertices. Throws for damaged data. */
  decodeIndices(count: number, numVertices: number, bytes: Uint8Array): IndexArray {
    const indices = createIndexArray(count, numVertices);
    this.decoder.decodeIndexBuffer(new Uint8Array(indices.buffer), count, indices.BYTES_PER_ELEMENT, bytes);
    return indices;
  }
}
