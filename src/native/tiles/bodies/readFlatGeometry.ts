/*
 * Reads flat geometry, that is swept areas, regions, paths and points, from JSON into bodies. An
 * area's loops are read as pieces in space, and the largest one yields a frame in which all of
 * them become two-dimensional. `toMatrix` turns that frame back into the placement in space. Areas
 * whose loops may overlap or touch first get their outlines from the geometry library and are then
 * flattened once more.
 */
import { isRecord } from "#core/json/isRecord.ts";
import { CurveCollection } from "#geometry/curves/chains/CurveCollection.ts";
import { Vector3d } from "#geometry/foundation/Point3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { largestJoinTolerance } from "#geometry/regions/joinLoops.ts";
import { LoopEdges } from "#geometry/regions/LoopEdges.ts";
import { VarnixJson } from "#geometry/serialization/VarnixJson.ts";
import { SweepContour } from "#geometry/solids/SweepContour.ts";
import { type FlatLoop, isArc } from "#native/tiles/shapes/outlines.ts";
import type { Matrix3x4 } from "#native/tiles/shapes/Shape.ts";
import { type Body, type Look, plainLook } from "./Body.ts";
import { createLineBody, createPointBody, createRegionBody } from "./flatBodies.ts";
import { type Frame, findFrame, flatten, measureArea, readPieces, readPoints } from "./readPieces.ts";
import { readPoint } from "./readPoint.ts";
import { createSweepBody } from "./simpleBodies.ts";

/** Reads an area of straight edges and arcs that is swept along a vector; `undefined` for what takes the general road. */
export function readSweep(value: unknown, look: Look): Body | undefined {
  if (!isRecord(value)) return undefined;
  const vector = readPoint(value.vector);
  // The vector also becomes the third column of the matrix, so height 1 in the frame is the far
  // end of the sweep.
  const area = vector && readArea(value.contour, vector);
  return area && createSweepBody(area.loops, toMatrix(area.frame, vector), value.capped === true, look);
}

/** Reads an area of straight edges and arcs. */
export function readRegion(value: unknown, look: Look): Body | undefined {
  const area = readArea(value);
  // Both axes have length 1 and are perpendicular, so their cross product is the unit normal.
  return area && createRegionBody(area.loops, toMatrix(area.frame, area.frame[0].crossProduct(area.frame[1])), look);
}

/** Reads a path of straight lines and arcs. */
export function readPath(curves: unknown, look: Look): Body | undefined {
  const pieces = readPieces(curves);
  return pieces && createLineBody([pieces], look);
}

export function readPointString(value: unknown, look: Look = plainLook): Body | undefined {
  // `readPoints` refuses fewer than two points, so a single one is read here. One bad point
  // rejects the whole string.
  const points = Array.isArray(value) && value.length === 1 ? [readPoint(value[0])] : readPoints(value);
  return points?.every((point) => point !== undefined) ? createPointBody(points, look) : undefined;
}

interface Area {
  /** The largest one first. */
  readonly loops: readonly FlatLoop[];
  readonly frame: Frame;
}

/**
 * Reads the outlines of what a contour covers.
 * @param vector leads to the front of the plane
 */
function readArea(contour: unknown, vector?: XYAndZ): Area | undefined {
  const area = flattenArea(contour, vector);
  const mayOverlap = isRecord(contour) && contour.unionRegion !== undefined;
  // A union always takes the detour, since `listLoops` drops the grouping of its members.
  if (!area || !(mayOverlap || doEdgesMeet(area.loops))) return area;
  const region = VarnixJson.Reader.parse(contour);
  const outlines = region instanceof CurveCollection && SweepContour.createForLinearSweep(region)?.outlines;
  // The outlines are written as JSON so that `flattenArea` can read them like any contour. They
  // aren't tested for meeting edges again.
  return outlines ? flattenArea(VarnixJson.Writer.toVarnixJson(outlines), vector) : undefined;
}

function flattenArea(contour: unknown, vector?: XYAndZ): Area | undefined {
  const loops = listLoops(contour).map((loop) =>
    isRecord(loop) ? readPieces(loop.loop ?? loop.innerLoop) : undefined,
  );
  if (loops.length === 0 || !loops.every((loop) => loop !== undefined)) return undefined;
  // The frame is taken from the first loop, so the sorting has to come before it.
  if (loops.length > 1) loops.sort((a, b) => measureArea(b) - measureArea(a));
  const own = findFrame(loops[0]);
  if (!own) return undefined;
  // A negative product means that the sweep runs against the normal; swapping the axes flips it.
  // With u = (1, 0, 0), v = (0, 1, 0) and vector (0, 0, -2) the product is -2, and the swapped
  // axes have the normal (0, 0, -1).
  const isBehind = vector && own[0].tripleProduct(own[1], Vector3d.createFrom(vector)) < 0;
  const frame: Frame = isBehind ? [own[1], own[0], own[2]] : own;
  return { loops: loops.map((loop) => loop.map((piece) => flatten(piece, frame))), frame };
}

/**
 * Nested regions are unrolled: a union of a parity region [a, b] and a loop c gives a, b, c. What
 * has no members stands for itself.
 */
function listLoops(contour: unknown): readonly unknown[] {
  const members = isRecord(contour) && (contour.parityRegion ?? contour.unionRegion);
  return Array.isArray(members) ? members.flatMap(listLoops) : [contour];
}

function doEdgesMeet(loops: readonly FlatLoop[]): boolean {
  const edges = new LoopEdges();
  for (const loop of loops) {
    for (const piece of loop) {
      if (isArc(piece)) {
        edges.arcAlong(piece.center, piece.vectorX, piece.vectorY, piece.start, piece.start + piece.sweep);
        continue;
      }
      for (let i = 0; i < piece.xy.length; i += 2) edges.lineTo(piece.xy[i], piece.xy[i + 1]);
    }
    // Without this, the next loop would be joined to the end of this one.
    edges.closeLoop();
  }
  return edges.doAnyMeet(largestJoinTolerance);
}

/**
 * Takes (x, y, z) to origin + x·u + y·v + z·w, with the vectors as columns.
 */
function toMatrix([u, v, origin]: Frame, w: XYAndZ): Matrix3x4 {
  return [u.x, v.x, w.x, origin.x, u.y, v.y, w.y, origin.y, u.z, v.z, w.z, origin.z];
}
