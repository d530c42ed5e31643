import {
  type EdgeBreadths,
  type EdgeParams,
  type EdgeTable,
  indexBitsBesideBreadth,
  type SegmentEdgeParams,
} from "./EdgeParams.ts";
import { encodeIndex, type VertexIndices } from "./VertexIndices.ts";

/** Two indices of 3 bytes. Silhouettes also have the normals on both sides, in 4 bytes. */
const bytesPerSegment = 6;
const bytesPerSilhouette = 10;
/** Rows hold whole edges: ten segments or six silhouettes fill 60 bytes. */
const texelsPerBlock = 15;

export interface EdgeTableSize {
  /** In texels of 4 bytes. */
  readonly width: number;
  readonly height: number;
  /** Bytes between the segments and the silhouettes. */
  readonly silhouettePadding: number;
  /** Where the silhouettes would begin without the padding. */
  readonly silhouetteStartByteIndex: number;
}

/** Returns the size of the table for this many edges. `maxSize` is the largest width and height of a texture. */
export function calculateEdgeTableParams(
  numSegmentEdges: number,
  numSilhouettes: number,
  maxSize: number,
): EdgeTableSize {
  const silhouetteStartByteIndex = numSegmentEdges * bytesPerSegment;
  let numTexels = Math.ceil((silhouetteStartByteIndex + numSilhouettes * bytesPerSilhouette) / 4);
  if (numTexels < maxSize) return { width: numTexels, height: 1, silhouettePadding: 0, silhouetteStartByteIndex };

  const square = Math.ceil(Math.ceil(Math.sqrt(numTexels)) / texelsPerBlock) * texelsPerBlock;
  const width = Math.min(square, maxSize - (maxSize % texelsPerBlock));
  const blockBytes = texelsPerBlock * 4;
  const hasBoth = numSegmentEdges > 0 && numSilhouettes > 0;
  const silhouettePadding = hasBoth ? (blockBytes - (silhouetteStartByteIndex % blockBytes)) % bytesPerSilhouette : 0;
  numTexels += Math.ceil(silhouettePadding / 4);
  let height = Math.ceil(numTexels / width);
  if (width * height < numTexels) height++;
  return { width, height, silhouettePadding, silhouetteStartByteIndex };
}

/** Edges by the indices of their vertices, two numbers each. */
export interface EdgeLists {
  readonly segments: ArrayLike<number>;
  readonly silhouettes?: ArrayLike<number>;
  /** For each silhouette the normals on both sides: an `OctEncodedNormal` in the low 16 bits and one in the high ones. */
  readonly normalPairs?: ArrayLike<number>;
}

/** Returns the table of a mesh's edges; `undefined` when there are none, or too many for a texture. */
export function buildEdgeTable(edges: EdgeLists, maxSize: number): EdgeTable | undefined {
  const numSegments = edges.segments.length / 2;
  const numSilhouettes = (edges.silhouettes?.length ?? 0) / 2;
  const writer = EdgeTableWriter.create(numSegments, numSilhouettes, maxSize);
  if (!writer) return undefined;
  for (let i = 0; i < edges.segments.length; i += 2) writer.addSegment(edges.segments[i], edges.segments[i + 1]);
  const { silhouettes, normalPairs } = edges;
  if (silhouettes) {
    for (let i = 0; i < silhouettes.length; i += 2) {
      writer.addSilhouette(silhouettes[i], silhouettes[i + 1], normalPairs?.[i / 2] ?? 0);
    }
  }
  return writer.table;
}

/** Returns the table of edges that are given as two triangles each, see `SegmentEdgeParams`. */
export function edgeTableFromSegments(
  { segments, silhouettes }: Pick<EdgeParams, "segments" | "silhouettes">,
  maxSize: number,
): EdgeTable | undefined {
  const normalPairs = silhouettes && new DataView(silhouettes.normalPairs.buffer, silhouettes.normalPairs.byteOffset);
  const silhouetteEnds = findEnds(silhouettes);
  return buildEdgeTable(
    {
      segments: findEnds(segments),
      silhouettes: silhouetteEnds,
      normalPairs:
        normalPairs && silhouetteEnds.filter((_, i) => i % 2 === 0).map((_, i) => normalPairs.getUint32(i * 24, true)),
    },
    maxSize,
  );
}

/** Returns both vertices of each edge. All its six corners name them; the first is enough. */
function findEnds(edges: SegmentEdgeParams | undefined): number[] {
  if (!edges) return [];
  const { indices, endPointAndQuadIndices: others } = edges;
  return Array.from({ length: Math.floor(indices.length / 6) }, (_, i) => {
    const at = i * 6 * 4;
    return [indices.decodeIndex(i * 6), others[at] | (others[at + 1] << 8) | (others[at + 2] << 16)];
  }).flat();
}

/** What the 2-bit codes of compact edges say. Each triangle's edge has one, the first in the lowest bits. */
export const CompactEdgeCode = {
  Hidden: 0,
  Visible: 1,
  Silhouette: 2,
  /** Visible, but another triangle has the edge already. */
  VisibleDuplicate: 3,
} as const;

/**
 * Returns the table of edges that a mesh names by a code for each edge of each triangle.
 * @param visibility The codes, four in a byte.
 * @param indices The triangles of the surface.
 * @param normalPairs For each silhouette, in their order, see `EdgeLists`.
 * @param breadths Only for meshes whose indices leave room for them, see `EdgeTable`.
 */
export function edgeTableFromCompactEdges(
  visibility: Uint8Array,
  indices: VertexIndices,
  normalPairs: ArrayLike<number> | undefined,
  maxSize: number,
  breadths?: EdgeBreadths,
): EdgeTable | undefined {
  const numIndices = Math.min(indices.length, visibility.length * 4);
  let numSegments = 0;
  let numSilhouettes = 0;
  for (let i = 0; i < numIndices; i++) {
    const code = (visibility[i >> 2] >> ((i & 3) * 2)) & 3;
    if (code === CompactEdgeCode.Visible) numSegments++;
    else if (code === CompactEdgeCode.Silhouette) numSilhouettes++;
  }
  const writer = EdgeTableWriter.create(numSegments, numSilhouettes, maxSize);
  if (!writer) return undefined;
  for (let i = 0, silhouette = 0, body = 0, breadth = 0; i < numIndices; i++) {
    if (breadths && body < breadths.length && i === (breadths[body] & 0xffffff)) breadth = breadths[body++] >>> 24;
    const code = (visibility[i >> 2] >> ((i & 3) * 2)) & 3;
    if (code === CompactEdgeCode.Hidden || code === CompactEdgeCode.VisibleDuplicate) continue;
    const start = indices.decodeIndex(i) | ((breadth & 15) << indexBitsBesideBreadth);
    const end = indices.decodeIndex(i % 3 === 2 ? i - 2 : i + 1) | ((breadth >> 4) << indexBitsBesideBreadth);
    if (code === CompactEdgeCode.Visible) writer.addSegment(start, end);
    else writer.addSilhouette(start, end, normalPairs?.[silhouette++] ?? 0);
  }
  return breadths ? { ...writer.table, hasBreadths: true } : writer.table;
}

/**
 * Returns the table of the edges whose bits are set, see `VxtlEdgesProps.net`; `undefined` when there are none, or too many for a
 * texture.
 */
export function edgeTableFromNet(bits: Uint8Array, indices: VertexIndices, maxSize: number): EdgeTable | undefined {
  const numIndices = Math.min(indices.length, 8 * bits.length);
  const isSet = (i: number) => ((bits[i >> 3] >> (i & 7)) & 1) === 1;
  let count = 0;
  for (let i = 0; i < numIndices; i++) if (isSet(i)) count++;
  const writer = EdgeTableWriter.create(count, 0, maxSize);
  if (!writer) return undefined;
  for (let i = 0; i < numIndices; i++)
    if (isSet(i)) writer.addSegment(indices.decodeIndex(i), indices.decodeIndex(i % 3 === 2 ? i - 2 : i + 1));
  return writer.table;
}

class EdgeTableWriter {
  readonly table: EdgeTable;
  private segmentAt = 0;
  private silhouetteAt: number;

  private constructor(table: EdgeTable, silhouetteAt: number) {
    this.table = table;
    this.silhouetteAt = silhouetteAt;
  }

  static create(numSegments: number, numSilhouettes: number, maxSize: number): EdgeTableWriter | undefined {
    if (numSegments + numSilhouettes === 0) return undefined;
    const size = calculateEdgeTableParams(numSegments, numSilhouettes, maxSize);
    const { width, height, silhouettePadding, silhouetteStartByteIndex } = size;
    if (width > maxSize || height > maxSize) return undefined;
    const data = new Uint8Array(width * height * 4);
    const table = { data, width, height, silhouettePadding, numSegments, numSilhouettes };
    return new EdgeTableWriter(table, silhouetteStartByteIndex + silhouettePadding);
  }

  addSegment(start: number, end: number): void {
    const { data } = this.table;
    encodeIndex(start, data, this.segmentAt);
    encodeIndex(end, data, this.segmentAt + 3);
    this.segmentAt += bytesPerSegment;
  }

  addSilhouette(start: number, end: number, normalPair: number): void {
    const { data } = this.table;
    const at = this.silhouetteAt;
    encodeIndex(start, data, at);
    encodeIndex(end, data, at + 3);
    data[at + 6] = normalPair & 0xff;
    data[at + 7] = (normalPair >>> 8) & 0xff;
    data[at + 8] = (normalPair >>> 16) & 0xff;
    data[at + 9] = normalPair >>> 24;
    this.silhouetteAt += bytesPerSilhouette;
  }
}
