import type { EdgeTable } from "./EdgeParams.ts";
import { EdgeTableWriter } from "./EdgeTableWriter.ts";
import type { VertexIndices } from "./VertexIndices.ts";

/** How an edge of a triangle is seen: two bits for each index of a surface, for the edge to the triangle's next vertex. */
export const EdgeVisibility = {
  Hidden: 0,
  Visible: 1,
  /** Seen only where one of its two facets turns away. */
  Silhouette: 2,
  /** The same edge is `Visible` or `Silhouette` at another triangle. */
  VisibleDuplicate: 3,
} as const;

/** An edge between two vertices. */
export interface CompactEdge {
  start: number;
  end: number;
  /** The normals on both sides of a silhouette; `undefined` for an edge that is always seen. */
  normalPair: number | undefined;
}

/**
 * Returns the visible edges of a surface in the order of its indices. Each step fills the same object anew.
 * Silhouettes without a normal pair are left out.
 */
export function* compactEdgeIterator(
  visibility: Uint8Array,
  normalPairs: Uint32Array | undefined,
  numIndices: number,
  decodeIndex: (at: number) => number,
): Generator<Readonly<CompactEdge>> {
  const edge: CompactEdge = { start: 0, end: 0, normalPair: undefined };
  const numCodes = Math.min(numIndices - (numIndices % 3), visibility.length * 4);
  let numSilhouettes = 0;
  for (let i = 0; i < numCodes; i++) {
    const code = (visibility[i >> 2] >> ((i & 3) * 2)) & 3;
    if (code === EdgeVisibility.Hidden || code === EdgeVisibility.VisibleDuplicate) continue;
    edge.normalPair = code === EdgeVisibility.Silhouette ? normalPairs?.[numSilhouettes++] : undefined;
    if (code === EdgeVisibility.Silhouette && edge.normalPair === undefined) continue;
    edge.start = decodeIndex(i);
    edge.end = decodeIndex(i % 3 === 2 ? i - 2 : i + 1);
    yield edge;
  }
}

/** Makes a table of the visible edges of a surface; `undefined` if there are none. */
export function indexedEdgeParamsFromCompactEdges(
  visibility: Uint8Array,
  indices: VertexIndices,
  normalPairs: Uint32Array | undefined,
  maxSize: number,
): EdgeTable | undefined {
  // Counted rather than taken from the tile's document, as the table must have room for each.
  let numSegments = 0;
  let numSilhouettes = 0;
  const decodeIndex = (at: number) => indices.decodeIndex(at);
  for (const { normalPair } of compactEdgeIterator(visibility, normalPairs, indices.length, () => 0)) {
    if (normalPair === undefined) numSegments++;
    else numSilhouettes++;
  }
  if (numSegments + numSilhouettes === 0) return undefined;
  const writer = new EdgeTableWriter(numSegments, numSilhouettes, maxSize);
  for (const { start, end, normalPair } of compactEdgeIterator(visibility, normalPairs, indices.length, decodeIndex)) {
    if (normalPair === undefined) writer.addSegment(start, end);
    else writer.addSilhouette(start, end, normalPair);
  }
  return writer.finish();
}
