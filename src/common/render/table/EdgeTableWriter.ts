import type { EdgeTable } from "./EdgeParams.ts";
import { encodeIndex } from "./VertexIndices.ts";

const bytesPerSegment = 6;
const bytesPerSilhouette = 10;
/** After so many bytes both kinds of edges begin at the start of a texel. */
const bytesPerBlock = 60;
const texelsPerBlock = bytesPerBlock / 4;

/** Returns the size of an edge table in texels, and where its silhouettes begin in bytes, without the padding. */
export function calculateEdgeTableParams(
  numSegmentEdges: number,
  numSilhouettes: number,
  maxSize: number,
): Pick<EdgeTable, "width" | "height" | "silhouettePadding"> & { readonly silhouetteStartByteIndex: number } {
  const silhouetteStartByteIndex = numSegmentEdges * bytesPerSegment;
  let numTexels = Math.ceil((silhouetteStartByteIndex + numSilhouettes * bytesPerSilhouette) / 4);
  if (numTexels < maxSize) return { width: numTexels, height: 1, silhouettePadding: 0, silhouetteStartByteIndex };

  const width = Math.ceil(Math.ceil(Math.sqrt(numTexels)) / texelsPerBlock) * texelsPerBlock;
  let silhouettePadding = 0;
  if (numSegmentEdges > 0 && numSilhouettes > 0) {
    silhouettePadding = (bytesPerBlock - (silhouetteStartByteIndex % bytesPerBlock)) % bytesPerSilhouette;
    numTexels += Math.ceil(silhouettePadding / 4);
  }
  return { width, height: Math.ceil(numTexels / width), silhouettePadding, silhouetteStartByteIndex };
}

/** Writes an `EdgeTable` of so many edges. */
export class EdgeTableWriter {
  private readonly table: EdgeTable;
  private segmentAt = 0;
  private silhouetteAt: number;

  constructor(numSegments: number, numSilhouettes: number, maxSize: number) {
    const params = calculateEdgeTableParams(numSegments, numSilhouettes, maxSize);
    const { width, height, silhouettePadding, silhouetteStartByteIndex } = params;
    const data = new Uint8Array(width * height * 4);
    this.table = { data, width, height, silhouettePadding, numSegments, numSilhouettes };
    this.silhouetteAt = silhouetteStartByteIndex + silhouettePadding;
  }

  /** Adds an edge that is always seen. */
  addSegment(start: number, end: number): void {
    encodeIndex(start, this.table.data, this.segmentAt);
    encodeIndex(end, this.table.data, this.segmentAt + 3);
    this.segmentAt += bytesPerSegment;
  }

  /** Adds an edge that is seen where one of its facets turns away. `normalPair` has an `OctEncodedNormal` in each half. */
  addSilhouette(start: number, end: number, normalPair: number): void {
    const { data } = this.table;
    encodeIndex(start, data, this.silhouetteAt);
    encodeIndex(end, data, this.silhouetteAt + 3);
    data[this.silhouetteAt + 6] = normalPair;
    data[this.silhouetteAt + 7] = normalPair >>> 8;
    data[this.silhouetteAt + 8] = normalPair >>> 16;
    data[this.silhouetteAt + 9] = normalPair >>> 24;
    this.silhouetteAt += bytesPerSilhouette;
  }

  finish(): EdgeTable {
    return this.table;
  }
}
