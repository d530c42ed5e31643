import type { TerrainMesh } from "./TerrainSource.ts";

/** Which tiles there are below one, as its extension tells: for each further level the ranges of columns and rows. */
export interface TileMetadata {
  readonly available?: readonly (readonly TileRange[])[];
}

/** Columns and rows of a level, both ends included. */
export interface TileRange {
  readonly startX: number;
  readonly startY: number;
  readonly endX: number;
  readonly endY: number;
}

const headerSize = 88;
const normalsExtension = 1;
const metadataExtension = 4;

/** Reads a tile in the format "quantized mesh 1.0". Throws for bytes that are none. */
export function readQuantizedMesh(bytes: ArrayBuffer): TerrainMesh & { readonly metadata?: TileMetadata } {
  const view = new DataView(bytes);
  const [minimumHeight, maximumHeight] = [view.getFloat32(24, true), view.getFloat32(28, true)];
  const numVertices = view.getUint32(headerSize, true);
  let position = headerSize + 4;
  // All lists begin at a multiple of their numbers' size: typed arrays read them as they are.
  const readShorts = (length: number) => {
    const list = new Uint16Array(bytes, position, length);
    position += length * 2;
    return list;
  };
  const [u, v, heights] = [readShorts(numVertices), readShorts(numVertices), readShorts(numVertices)];
  zigZagDeltaDecode(u, v, heights);
  const isLarge = numVertices > 65_536;
  if (isLarge) position = Math.ceil(position / 4) * 4;
  const readList = () => {
    const length = view.getUint32(position, true) * (lists.length === 0 ? 3 : 1);
    position += 4;
    if (!isLarge) return readShorts(length);
    const list = new Uint32Array(bytes, position, length);
    position += length * 4;
    return list;
  };
  const lists: (Uint16Array | Uint32Array)[] = [];
  while (lists.length < 5) lists.push(readList());
  const [indices, ...edges] = lists;
  decodeHighWaterMarks(indices);
  // Writers may list them in any order.
  for (const [side, edge] of edges.entries()) {
    const along = side % 2 === 0 ? v : u;
    edge.sort((a, b) => along[a] - along[b]);
  }
  const extensions = readExtensions(bytes, position);
  const normals = extensions.get(normalsExtension);
  const metadata = extensions.get(metadataExtension);
  return {
    ...{ u, v, heights, minimumHeight, maximumHeight, indices, edges },
    ...(normals?.length === 2 * numVertices && { normals: new Uint16Array(normals.slice().buffer) }),
    ...(metadata && { metadata: readMetadata(metadata) }),
  };
}

/** Turns differences into values, in place. An even number is twice the value, an odd one is a negative value. */
export function zigZagDeltaDecode(uBuffer: Uint16Array, vBuffer: Uint16Array, heightBuffer: Uint16Array): void {
  // Read once: the length of an array over a buffer costs as much as the rest of the loop.
  const { length } = uBuffer;
  let [u, v, height] = [0, 0, 0];
  for (let i = 0; i < length; i++) {
    u += (uBuffer[i] >> 1) ^ -(uBuffer[i] & 1);
    v += (vBuffer[i] >> 1) ^ -(vBuffer[i] & 1);
    height += (heightBuffer[i] >> 1) ^ -(heightBuffer[i] & 1);
    uBuffer[i] = u;
    vBuffer[i] = v;
    heightBuffer[i] = height;
  }
}

/** Indices are stored as their distance to the first vertex that wasn't used before. */
function decodeHighWaterMarks(indices: Uint16Array | Uint32Array): void {
  const { length } = indices;
  let highest = 0;
  for (let i = 0; i < length; i++) {
    const distance = indices[i];
    indices[i] = highest - distance;
    // Faster than a branch, which can't be foreseen.
    highest += distance === 0 ? 1 : 0;
  }
}

function readExtensions(bytes: ArrayBuffer, start: number): Map<number, Uint8Array> {
  const view = new DataView(bytes);
  const extensions = new Map<number, Uint8Array>();
  for (let position = start; position + 5 <= bytes.byteLength; ) {
    const length = view.getUint32(position + 1, true);
    extensions.set(view.getUint8(position), new Uint8Array(bytes, position + 5, length));
    position += 5 + length;
  }
  return extensions;
}

/** The text comes after its length. */
function readMetadata(bytes: Uint8Array): TileMetadata {
  const metadata: unknown = JSON.parse(new TextDecoder().decode(bytes.subarray(4)));
  return typeof metadata === "object" && metadata !== null ? metadata : {};
}
