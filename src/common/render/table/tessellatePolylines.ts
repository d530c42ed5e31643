import type { PolylineStrip } from "./PolylineStrip.ts";
import { PolylineVertex } from "./PolylineVertex.ts";
import { encodeIndex, VertexIndices } from "./VertexIndices.ts";

/** Lines up to this width in pixels need nothing at their corners: the sides of both segments meet there. */
export const maxMiteredWidth = 3;
/** Two triangles. The first two corners are the ends of the segment. */
export const cornersPerSegment = 6;
/** Two triangles on each side: one fills the gap, one rounds it off. */
const cornersPerJoint = 12;

/**
 * Turns lines into triangles for shaders, which give them their width. A line whose last vertex is its first is closed.
 * @returns `undefined` when no line has two vertices.
 */
export function tessellatePolylines(polylines: readonly ArrayLike<number>[], width: number): PolylineStrip | undefined {
  const hasJoints = width > maxMiteredWidth;
  let numCorners = 0;
  for (const line of polylines) {
    if (line.length < 2) continue;
    numCorners += (line.length - 1) * cornersPerSegment;
    if (hasJoints) numCorners += (line.length - (isClosed(line) ? 1 : 2)) * cornersPerJoint;
  }
  if (numCorners === 0) return undefined;
  const strip = new StripBuilder(numCorners);
  for (const line of polylines) if (line.length >= 2) strip.addLine(line, hasJoints);
  return strip.finish();
}

function isClosed(line: ArrayLike<number>): boolean {
  return line.length > 2 && line[0] === line[line.length - 1];
}

class StripBuilder {
  private readonly indices: Uint8Array<ArrayBuffer>;
  private readonly prevIndices: Uint8Array<ArrayBuffer>;
  private readonly nextIndicesAndParams: Uint8Array<ArrayBuffer>;
  private readonly start = new PolylineVertex();
  private readonly end = new PolylineVertex();
  private count = 0;

  constructor(numCorners: number) {
    this.indices = new Uint8Array(numCorners * 3);
    this.prevIndices = new Uint8Array(numCorners * 3);
    this.nextIndicesAndParams = new Uint8Array(numCorners * 4);
  }

  finish(): PolylineStrip {
    const { nextIndicesAndParams } = this;
    const indices = new VertexIndices(this.indices);
    return { indices, prevIndices: new VertexIndices(this.prevIndices), nextIndicesAndParams };
  }

  addLine(line: ArrayLike<number>, hasJoints: boolean): void {
    const last = line.length - 1;
    const closed = isClosed(line);
    const { start, end } = this;
    for (let i = 0; i < last; i++) {
      const isFirst = i === 0 && !closed;
      const isLast = i === last - 1 && !closed;
      const before = i > 0 ? line[i - 1] : closed ? line[last - 1] : line[0];
      const after = i + 2 <= last ? line[i + 2] : closed ? line[1] : line[last];
      start.init(true, isFirst, line[i], before, line[i + 1]);
      end.init(false, isLast, line[i + 1], line[i], after);
      const isStartJoint = hasJoints && !isFirst;
      const isEndJoint = hasJoints && !isLast;
      this.add(start, start.computeParam(true, isStartJoint));
      this.add(end, end.computeParam(true, isEndJoint));
      this.add(start, start.computeParam(false, isStartJoint));
      this.add(start, start.computeParam(false, isStartJoint));
      this.add(end, end.computeParam(true, isEndJoint));
      this.add(end, end.computeParam(false, isEndJoint));
      if (isEndJoint) this.addJoint(line[i], line[i + 1], after);
    }
  }

  /** Fills the gap between two segments. Only the outer side is seen; which one that is, the view decides. */
  private addJoint(before: number, vertex: number, after: number): void {
    const { start, end } = this;
    end.init(false, false, vertex, before, after);
    start.init(true, false, vertex, before, after);
    for (const side of [false, true]) {
      this.add(end, end.computeParam(side, false, false, true));
      this.add(end, end.computeParam(side, true));
      this.add(start, start.computeParam(side, true));
      this.add(end, end.computeParam(side, true));
      this.add(start, start.computeParam(false, false, true));
      this.add(start, start.computeParam(side, true));
    }
  }

  private add(vertex: PolylineVertex, param: number): void {
    const at = this.count++;
    encodeIndex(vertex.vertexIndex, this.indices, at * 3);
    encodeIndex(vertex.prevIndex, this.prevIndices, at * 3);
    encodeIndex(vertex.nextIndex, this.nextIndicesAndParams, at * 4);
    this.nextIndicesAndParams[at * 4 + 3] = param;
  }
}
