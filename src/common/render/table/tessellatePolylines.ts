import type { PolylineStrip } from "./PolylineStrip.ts";
import { encodeIndex, VertexIndices } from "./VertexIndices.ts";

/** The smallest width in pixels at which the gap between two segments of a line is seen. */
const minWeightOfJoints = 3;
/** The cosine of the angle by which a line turns from which on its corners are rounded off. */
const maxCosineOfJoints = 0.9;
const cornersPerSegment = 6;
/** Two triangles on either side of the line. */
const cornersPerJoint = 12;

/** Says how a shader places a corner of a line. Reads as the number in the top byte of `nextIndicesAndParams`. */
export const PolylineCorner = {
  /** At the start or end of a line, beside it. */
  End: 3,
  /** Where both segments' sides meet. */
  Miter: 6,
  /** Beside its own segment, next to a joint. */
  BesideJoint: 9,
  /** The tip of a joint, away from both segments. */
  Joint: 12,
  /** Added for the other side of the line. */
  OtherSide: 24,
  /** Added for the end of a segment: `prevIndices` holds the segment's start then, otherwise the next index its end. */
  SegmentEnd: 48,
  /** On the line itself. */
  OnLine: 96,
} as const;

/**
 * Makes triangles of lines. Each line is a list of vertices; one that ends at the vertex that it began with is closed.
 * @param coordinates x, y and z of each vertex.
 * @param weight The width of the lines in pixels; the corners of wide ones are filled.
 * @returns `undefined` when no line has two vertices.
 */
export function tessellatePolylines(
  lines: readonly (readonly number[])[],
  coordinates: ArrayLike<number>,
  weight: number,
): PolylineStrip | undefined {
  const hasJoint = (a: number, b: number, c: number) =>
    weight >= minWeightOfJoints && getCosine(coordinates, a, b, c) < maxCosineOfJoints;
  const numCorners = countCorners(lines, hasJoint);
  if (numCorners === 0) return undefined;
  const corners = new CornerWriter(numCorners);
  for (const line of lines) {
    const last = line.length - 1;
    const isClosed = isClosedLine(line);
    for (let i = 0; i < last; i++) {
      const start = line[i];
      const end = line[i + 1];
      const before = i > 0 ? line[i - 1] : isClosed ? line[last - 1] : undefined;
      const after = i + 1 < last ? line[i + 2] : isClosed ? line[1] : undefined;
      const startJoint = before !== undefined && hasJoint(before, start, end);
      const endJoint = after !== undefined && hasJoint(start, end, after);
      const startKind = getKind(before, startJoint);
      const endKind = getKind(after, endJoint) + PolylineCorner.SegmentEnd;
      const { OtherSide, OnLine, Joint, SegmentEnd, BesideJoint } = PolylineCorner;

      corners.add(start, before ?? start, end, startKind);
      corners.add(end, start, after ?? end, endKind);
      corners.add(start, before ?? start, end, startKind + OtherSide);
      corners.add(start, before ?? start, end, startKind + OtherSide);
      corners.add(end, start, after ?? end, endKind);
      corners.add(end, start, after ?? end, endKind + OtherSide);

      if (after === undefined || !endJoint) continue;
      // The gap is on the outer side of the turn, which depends on the view: there are triangles for both.
      for (const side of [0, OtherSide]) {
        corners.add(end, start, after, OnLine);
        corners.add(end, start, after, BesideJoint + SegmentEnd + side);
        corners.add(end, start, after, Joint);
        corners.add(end, start, after, OnLine);
        corners.add(end, start, after, Joint);
        corners.add(end, start, after, BesideJoint + side);
      }
    }
  }
  return corners.finish();
}

/**
 * Returns for each vertex how far along its line it lies, for patterns that go on around corners. A vertex of several
 * lines keeps the distance of the first.
 */
export function computeCumulativeDistances(
  lines: readonly (readonly number[])[],
  coordinates: ArrayLike<number>,
): Float32Array<ArrayBuffer> {
  const distances = new Float32Array(coordinates.length / 3).fill(-1);
  for (const line of lines) {
    if (line.length < 2) continue;
    let distance = 0;
    for (let i = 0; i < line.length; i++) {
      if (i > 0) distance += getDistance(coordinates, line[i - 1], line[i]);
      if (distances[line[i]] < 0) distances[line[i]] = distance;
    }
  }
  for (let i = 0; i < distances.length; i++) if (distances[i] < 0) distances[i] = 0;
  return distances;
}

function isClosedLine(line: readonly number[]): boolean {
  return line.length > 3 && line[0] === line[line.length - 1];
}

function getKind(neighbour: number | undefined, hasJoint: boolean): number {
  if (neighbour === undefined) return PolylineCorner.End;
  return hasJoint ? PolylineCorner.BesideJoint : PolylineCorner.Miter;
}

function countCorners(
  lines: readonly (readonly number[])[],
  hasJoint: (a: number, b: number, c: number) => boolean,
): number {
  let count = 0;
  for (const line of lines) {
    const last = line.length - 1;
    if (last < 1) continue;
    count += last * cornersPerSegment;
    for (let i = 1; i < last; i++) if (hasJoint(line[i - 1], line[i], line[i + 1])) count += cornersPerJoint;
    if (isClosedLine(line) && hasJoint(line[last - 1], line[last], line[1])) count += cornersPerJoint;
  }
  return count;
}

/** The cosine of the angle by which the way from a over b to c turns. */
function getCosine(coordinates: ArrayLike<number>, a: number, b: number, c: number): number {
  let dot = 0;
  let before = 0;
  let after = 0;
  for (let i = 0; i < 3; i++) {
    const middle = coordinates[b * 3 + i];
    const u = middle - coordinates[a * 3 + i];
    const v = coordinates[c * 3 + i] - middle;
    dot += u * v;
    before += u * u;
    after += v * v;
  }
  return before === 0 || after === 0 ? 1 : dot / Math.sqrt(before * after);
}

function getDistance(coordinates: ArrayLike<number>, a: number, b: number): number {
  return Math.hypot(
    coordinates[a * 3] - coordinates[b * 3],
    coordinates[a * 3 + 1] - coordinates[b * 3 + 1],
    coordinates[a * 3 + 2] - coordinates[b * 3 + 2],
  );
}

class CornerWriter {
  private readonly indices: Uint8Array<ArrayBuffer>;
  private readonly prevIndices: Uint8Array<ArrayBuffer>;
  private readonly nextIndicesAndParams: Uint8Array<ArrayBuffer>;
  private count = 0;

  constructor(numCorners: number) {
    this.indices = new Uint8Array(numCorners * 3);
    this.prevIndices = new Uint8Array(numCorners * 3);
    this.nextIndicesAndParams = new Uint8Array(numCorners * 4);
  }

  add(vertex: number, previous: number, next: number, param: number): void {
    encodeIndex(vertex, this.indices, this.count * 3);
    encodeIndex(previous, this.prevIndices, this.count * 3);
    encodeIndex(next, this.nextIndicesAndParams, this.count * 4);
    this.nextIndicesAndParams[this.count * 4 + 3] = param;
    this.count++;
  }

  finish(): PolylineStrip {
    return {
      indices: new VertexIndices(this.indices),
      prevIndices: new VertexIndices(this.prevIndices),
      nextIndicesAndParams: this.nextIndicesAndParams,
    };
  }
}
