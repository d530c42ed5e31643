import type { VertexIndices } from "./VertexIndices.ts";

/** Lines as triangles. Shaders move each corner sideways by half the line's width. */
export interface PolylineStrip {
  /** The vertex of each corner. */
  readonly indices: VertexIndices;
  /** The vertex before it on the line; the vertex itself at the line's start. */
  readonly prevIndices: VertexIndices;
  /** For each corner the vertex after it on the line (3 bytes) and the number of `computeParam`. */
  readonly nextIndicesAndParams: Uint8Array<ArrayBuffer>;
}
