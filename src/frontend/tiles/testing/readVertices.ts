/*
 * Walks the bytes of a vertex table and decodes each vertex in one of two layouts, quantized or
 * plain floats, which `qParams` tells apart.
 */
import type { VertexTable } from "#common/render/table/VertexTable.ts";

/** Yields the index of each vertex's feature, and where it lies. */
export function* readVertices({
  data,
  numVertices,
  numRgbaPerVertex,
  qParams,
}: Pick<VertexTable, "data" | "numVertices" | "numRgbaPerVertex" | "qParams">): Generator<
  readonly [feature: number, x: number, y: number, z: number]
> {
  const view = new DataView(data.buffer, data.byteOffset, data.byteLength);
  for (let i = 0, at = 0; i < numVertices; i++, at += numRgbaPerVertex * 4) {
    const [x, y, z] = (["x", "y", "z"] as const).map((axis, k) => {
      if (!qParams) return view.getFloat32(at + k * 4, true);
      return qParams.origin[axis] + view.getUint16(at + k * 2, true) / (qParams.scale[axis] || 1);
    });
    // The index is the low 24 bits of a word at byte 8 after quantized positions, or 12 after
    // floats.
    yield [view.getUint32(at + (qParams ? 8 : 12), true) & 0xffffff, x, y, z];
  }
}
