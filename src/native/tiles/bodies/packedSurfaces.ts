import type { Surface } from "#native/tiles/shapes/Surface.ts";

/** A surface that was read from its bytes. */
export interface PackedSurface extends Surface {
  /** Pairs: a point, and its number in the whole surface that this is a piece of. Other pieces have those points too. */
  readonly seams: Uint32Array;
}

/** The bytes before the points: counts and flags, and the deviation. */
const headSize = 32;
const deviationAt = 24;
/** With more points, indices take 32 bits. */
const maxShortIndex = 2 ** 16;

/**
 * The bytes that a surface is kept as.
 * @param seams see `PackedSurface`
 */
export function packSurface(surface: Surface, seams: Uint32Array = new Uint32Array()): Uint8Array {
  const { points, triangles, isClosed, shownEdges, deviation = 0, firstBareCorner = triangles.length } = surface;
  const seamsAt = headSize + 8 * points.length;
  const indicesAt = seamsAt + 4 * seams.length;
  const Indices = getIndexType(points.length);
  const edgesAt = indicesAt + Indices.BYTES_PER_ELEMENT * triangles.length;
  const { buffer } = new Uint8Array(edgesAt + (shownEdges?.length ?? 0));
  const [closed, edged] = [isClosed ? 1 : 0, shownEdges ? 1 : 0];
  const counts = [points.length, triangles.length, closed, edged, firstBareCorner, seams.length];
  new Uint32Array(buffer, 0, counts.length).set(counts);
  new Float64Array(buffer, deviationAt, 1).set([deviation]);
  new Float64Array(buffer, headSize, points.length).set(points);
  new Uint32Array(buffer, seamsAt, seams.length).set(seams);
  new Indices(buffer, indicesAt, triangles.length).set(triangles);
  const bytes = new Uint8Array(buffer);
  if (shownEdges) bytes.set(shownEdges, edgesAt);
  return bytes;
}

function getIndexType(pointLength: number) {
  return pointLength / 3 <= maxShortIndex ? Uint16Array : Uint32Array;
}

/** The surface that `packSurface` made the bytes of. Reuses them. */
export function unpackSurface(stored: Uint8Array): PackedSurface {
  const bytes = stored.byteOffset % 8 === 0 ? stored : stored.slice();
  const { byteOffset } = bytes;
  const buffer = bytes.buffer as ArrayBuffer;
  const counts = new Uint32Array(buffer, byteOffset, 6);
  const [pointLength, triangleLength, isClosed, hasEdges, firstBareCorner, seamLength] = counts;
  const [deviation] = new Float64Array(buffer, byteOffset + deviationAt, 1);
  const seamsAt = headSize + 8 * pointLength;
  const indicesAt = seamsAt + 4 * seamLength;
  const Indices = getIndexType(pointLength);
  const edgesAt = indicesAt + Indices.BYTES_PER_ELEMENT * triangleLength;
  return {
    points: new Float64Array(buffer, byteOffset + headSize, pointLength),
    triangles: new Uint32Array(new Indices(buffer, byteOffset + indicesAt, triangleLength)),
    isClosed: isClosed === 1,
    seams: new Uint32Array(buffer, byteOffset + seamsAt, seamLength),
    ...(hasEdges === 1 && { shownEdges: bytes.subarray(edgesAt) }),
    ...(deviation > 0 && { deviation }),
    ...(firstBareCorner < triangleLength && { firstBareCorner }),
  };
}

/**
 * One surface of several pieces, which share the points where they meet. Those without edges come last.
 * @param isWhole whether these are all pieces
 */
export function joinSurfaces(pieces: readonly PackedSurface[], isWhole = false): Surface {
  const pointLength = pieces.reduce((sum, piece) => sum + piece.points.length, 0);
  const triangleLength = pieces.reduce((sum, piece) => sum + piece.triangles.length, 0);
  const points = new Float64Array(pointLength);
  const triangles = new Uint32Array(triangleLength);
  const shownEdges = pieces.every((piece) => piece.shownEdges) ? new Uint8Array(triangleLength) : undefined;
  /** Keyed by their numbers in the whole surface. */
  const shared = new Map<number, number>();
  const areSeams = isWhole ? undefined : new Uint8Array(pointLength / 3);
  let firstBareCorner = triangleLength;
  let deviation = 0;
  let count = 0;
  let at = 0;
  for (const piece of pieces) {
    const places = new Uint32Array(piece.points.length / 3);
    for (let i = 0; i < piece.seams.length; i += 2) {
      const known = shared.get(piece.seams[i + 1]);
      // One more, as 0 means points that aren't known.
      if (known !== undefined) places[piece.seams[i]] = known + 1;
    }
    for (let i = 0; i < places.length; i++) {
      if (places[i] > 0) {
        places[i]--;
        continue;
      }
      for (let axis = 0; axis < 3; axis++) points[3 * count + axis] = piece.points[3 * i + axis];
      places[i] = count++;
    }
    for (let i = 0; i < piece.seams.length; i += 2) {
      const place = places[piece.seams[i]];
      shared.set(piece.seams[i + 1], place);
      if (areSeams) areSeams[place] = 1;
    }
    for (let i = 0; i < piece.triangles.length; i++) triangles[at + i] = places[piece.triangles[i]];
    if (piece.shownEdges) shownEdges?.set(piece.shownEdges, at);
    if (piece.firstBareCorner !== undefined) firstBareCorner = Math.min(firstBareCorner, at + piece.firstBareCorner);
    deviation = Math.max(deviation, piece.deviation ?? 0);
    at += piece.triangles.length;
  }
  return {
    points: points.slice(0, 3 * count),
    triangles,
    isClosed: pieces.every(({ isClosed }) => isClosed),
    shownEdges,
    ...(deviation > 0 && { deviation }),
    ...(firstBareCorner < triangleLength && { firstBareCorner }),
    ...(areSeams && { areSeams }),
  };
}
