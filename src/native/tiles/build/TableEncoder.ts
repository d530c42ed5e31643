import type { MeshoptEncoder } from "meshoptimizer";

/** Packs the tables of tiles. */
export type TableEncoder = Pick<typeof MeshoptEncoder, "encodeVertexBufferLevel" | "encodeIndexBuffer">;

/** With fewer vertices, packing a table isn't worth the work. */
export const minPackedVertices = 2000;
