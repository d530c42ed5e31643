import { isRecord } from "#core/json/isRecord.ts";
import { Vector3d } from "#geometry/foundation/Point3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { FlatLoop } from "#native/tiles/shapes/outlines.ts";
import type { Matrix3x4 } from "#native/tiles/shapes/Shape.ts";
import { type Body, type Look, plainLook } from "./Body.ts";
import { createLineBody, createPointBody, createRegionBody } from "./flatBodies.ts";
import { type Frame, findFrame, flatten, measureArea, type Piece, readPieces, readPoints } from "./readPieces.ts";
import { readPoint } from "./readPoint.ts";
import { createSweepBody } from "./simpleBodies.ts";

/** Reads an area of straight edges and arcs that is swept along a vector; `undefined` for what takes the general road. */
export function readSweep(value: unknown, look: Look): Body | undefined {
  if (!isRecord(value)) return undefined;
  const vector = readPoint(value.vector);
  const loops = readLoops(value.contour);
  const frame = vector && loops && findFrame(loops[0]);
  if (!frame) return undefined;
  // So that the vector leads to the front of the plane.
  const isBehind = frame[0].tripleProduct(frame[1], Vector3d.createFrom(vector)) < 0;
  const facing: Frame = isBehind ? [frame[1], frame[0], frame[2]] : frame;
  return createSweepBody(flattenLoops(loops, facing), toMatrix(facing, vector), value.capped === true, look);
}

/** Reads an area of straight edges and arcs. */
export function readRegion(value: unknown, look: Look): Body | undefined {
  const loops = readLoops(value);
  const frame = loops && findFrame(loops[0]);
  if (!frame) return undefined;
  return createRegionBody(flattenLoops(loops, frame), toMatrix(frame, frame[0].crossProduct(frame[1])), look);
}

/** Reads a path of straight lines and arcs. */
export function readPath(curves: unknown, look: Look): Body | undefined {
  const pieces = readPieces(curves);
  return pieces && createLineBody([pieces], look);
}

export function readPointString(value: unknown, look: Look = plainLook): Body | undefined {
  const points = Array.isArray(value) && value.length === 1 ? [readPoint(value[0])] : readPoints(value);
  return points?.every((point) => point !== undefined) ? createPointBody(points, look) : undefined;
}

/** The largest loop first. */
function readLoops(contour: unknown): (readonly Piece[])[] | undefined {
  if (!isRecord(contour)) return undefined;
  const members = Array.isArray(contour.parityRegion) ? contour.parityRegion : [contour];
  const loops = members.map((loop) => (isRecord(loop) ? readPieces(loop.loop) : undefined));
  if (loops.length === 0 || !loops.every((loop) => loop !== undefined)) return undefined;
  return loops.length === 1 ? loops : loops.sort((a, b) => measureArea(b) - measureArea(a));
}

function flattenLoops(loops: readonly (readonly Piece[])[], frame: Frame): FlatLoop[] {
  return loops.map((loop) => loop.map((piece) => flatten(piece, frame)));
}

function toMatrix([u, v, origin]: Frame, w: XYAndZ): Matrix3x4 {
  return [u.x, v.x, w.x, origin.x, u.y, v.y, w.y, origin.y, u.z, v.z, w.z, origin.z];
}
