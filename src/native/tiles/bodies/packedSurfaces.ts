import type { Surface } from "#native/tiles/shapes/Surface.ts";

/** Before them lie five counts and flags. */
const numbersAt = 24;
/** The bytes before the points: counts and flags, the first point and the deviation. */
const headSize = 56;

/** The bytes that a surface is kept as: its points are 32-bit floats relative to the first one. */
export function packSurface(surface: Surface): Uint8Array {
  const { points, triangles, isClosed, shownEdges, deviation = 0, firstBareCorner = triangles.length } = surface;
  const indicesAt = headSize + 4 * points.length;
  const bytes = new Uint8Array(indicesAt + 4 * triangles.length + (shownEdges?.length ?? 0));
  const [closed, edged] = [isClosed ? 1 : 0, shownEdges ? 1 : 0];
  new Uint32Array(bytes.buffer, 0, 5).set([points.length, triangles.length, closed, edged, firstBareCorner]);
  new Float64Array(bytes.buffer, numbersAt, 4).set([...points.subarray(0, 3), deviation]);
  const floats = new Float32Array(bytes.buffer, headSize, points.length);
  for (let i = 0; i < points.length; i++) floats[i] = points[i] - points[i % 3];
  new Uint32Array(bytes.buffer, indicesAt, triangles.length).set(triangles);
  if (shownEdges) bytes.set(shownEdges, indicesAt + 4 * triangles.length);
  return bytes;
}

/** The surface that `packSurface` made the bytes of. */
export function unpackSurface(stored: Uint8Array): Surface {
  const bytes = stored.byteOffset % 8 === 0 ? stored : stored.slice();
  const { buffer, byteOffset } = bytes;
  const [pointLength, triangleLength, isClosed, hasEdges, firstBareCorner] = new Uint32Array(buffer, byteOffset, 5);
  const origin = new Float64Array(buffer, byteOffset + numbersAt, 4);
  const floats = new Float32Array(buffer, byteOffset + headSize, pointLength);
  const points = new Float64Array(pointLength);
  for (let i = 0; i < points.length; i++) points[i] = floats[i] + origin[i % 3];
  const indicesAt = headSize + 4 * pointLength;
  return {
    points,
    triangles: new Uint32Array(buffer, byteOffset + indicesAt, triangleLength).slice(),
    isClosed: isClosed === 1,
    ...(hasEdges === 1 && { shownEdges: bytes.slice(indicesAt + 4 * triangleLength) }),
    ...(origin[3] > 0 && { deviation: origin[3] }),
    ...(firstBareCorner < triangleLength && { firstBareCorner }),
  };
}

/** One surface of several pieces. They keep their own points at the sides where they meet. */
export function joinSurfaces(pieces: readonly Surface[]): Surface {
  const pointLength = pieces.reduce((sum, { points }) => sum + points.length, 0);
  const triangleLength = pieces.reduce((sum, { triangles }) => sum + triangles.length, 0);
  const points = new Float64Array(pointLength);
  const joined = new Uint32Array(triangleLength);
  const shownEdges = pieces.every((piece) => piece.shownEdges) ? new Uint8Array(triangleLength) : undefined;
  let pointsAt = 0;
  let at = 0;
  for (const piece of pieces) {
    points.set(piece.points, pointsAt);
    for (let i = 0; i < piece.triangles.length; i++) joined[at + i] = piece.triangles[i] + pointsAt / 3;
    if (piece.shownEdges) shownEdges?.set(piece.shownEdges, at);
    pointsAt += piece.points.length;
    at += piece.triangles.length;
  }
  return { points, triangles: joined, isClosed: pieces.every(({ isClosed }) => isClosed), shownEdges };
}
