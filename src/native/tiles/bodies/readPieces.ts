import { isRecord } from "#core/json/isRecord.ts";
import { AngleSweep } from "#geometry/foundation/AngleSweep.ts";
import { Vector3d } from "#geometry/foundation/Point3d.ts";
import type { AngleSweepProps, XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { FlatArc, FlatPiece } from "#native/tiles/shapes/outlines.ts";
import { readPoint } from "./readPoint.ts";

/** Two axes in a plane, and a point of it. */
export type Frame = readonly [u: Vector3d, v: Vector3d, origin: XYAndZ];

/** A point at angle a is center + vectorX cos a + vectorY sin a. */
export interface Arc {
  readonly center: XYAndZ;
  readonly vectorX: XYAndZ;
  readonly vectorY: XYAndZ;
  readonly sweep: AngleSweep;
}

/** A piece of a curve: straight lines between points, or an arc. */
export type Piece = readonly XYAndZ[] | Arc;

/** The pieces of a path or loop; `undefined` when there are others than line segments, line strings and arcs. */
export function readPieces(curves: unknown): readonly Piece[] | undefined {
  if (!Array.isArray(curves) || curves.length === 0) return undefined;
  const pieces: Piece[] = [];
  for (const curve of curves) {
    const piece = isRecord(curve)
      ? (readPoints(curve.lineString ?? curve.lineSegment) ?? readArc(curve.arc))
      : undefined;
    if (!piece) return undefined;
    pieces.push(piece);
  }
  return pieces;
}

export function readPoints(value: unknown): readonly XYAndZ[] | undefined {
  if (!Array.isArray(value) || value.length < 2) return undefined;
  const points = value.map(readPoint);
  return points.every((point) => point !== undefined) ? points : undefined;
}

function readArc(value: unknown): Arc | undefined {
  if (!isRecord(value)) return undefined;
  const [center, vectorX, vectorY] = [readPoint(value.center), readPoint(value.vectorX), readPoint(value.vectorY)];
  if (!center || !vectorX || !vectorY || value.sweepStartEnd === undefined) return undefined;
  return { center, vectorX, vectorY, sweep: AngleSweep.fromJSON(value.sweepStartEnd as AngleSweepProps) };
}

export function isArc(piece: Piece): piece is Arc {
  return "center" in piece;
}

/** Axes in the plane of a loop, which then runs counterclockwise. */
export function findFrame(loop: readonly Piece[]): Frame | undefined {
  const points = listPoints(loop);
  let longest = Vector3d.create(0, 0, 0);
  for (let i = 0; i < points.length; i++) {
    const edge = Vector3d.createStartEnd(points[i], points[(i + 1) % points.length]);
    if (edge.magnitude() > longest.magnitude()) longest = edge;
  }
  const u = longest.normalize();
  const v = u && findNormal(points).crossProduct(u).normalize();
  return u && v ? [u, v, points[0]] : undefined;
}

/** Returns the area of a loop; a little less if it has arcs. */
export function measureArea(loop: readonly Piece[]): number {
  return findNormal(listPoints(loop)).magnitude() / 2;
}

function listPoints(loop: readonly Piece[]): XYAndZ[] {
  return loop.flatMap((piece) => (isArc(piece) ? [0, 0.25, 0.5, 0.75].map((part) => pointOfArc(piece, part)) : piece));
}

/** Its length is twice the area. */
function findNormal(points: readonly XYAndZ[]): Vector3d {
  const normal = Vector3d.create(0, 0, 0);
  for (let i = 1; i + 1 < points.length; i++) {
    const from = Vector3d.createStartEnd(points[0], points[i]);
    normal.addInPlace(from.crossProduct(Vector3d.createStartEnd(points[0], points[i + 1])));
  }
  return normal;
}

function pointOfArc({ center, vectorX, vectorY, sweep }: Arc, fraction: number): XYAndZ {
  const angle = sweep.fractionToRadians(fraction);
  const [c, s] = [Math.cos(angle), Math.sin(angle)];
  return {
    x: center.x + c * vectorX.x + s * vectorY.x,
    y: center.y + c * vectorX.y + s * vectorY.y,
    z: center.z + c * vectorX.z + s * vectorY.z,
  };
}

export function flatten(piece: Piece, [u, v, origin]: Frame): FlatPiece {
  const flattenVector = ({ x, y, z }: XYAndZ): [number, number] => [
    x * u.x + y * u.y + z * u.z,
    x * v.x + y * v.y + z * v.z,
  ];
  const flattenPoint = (point: XYAndZ) => flattenVector(Vector3d.createStartEnd(origin, point));
  if (!isArc(piece)) return { xy: piece.flatMap(flattenPoint) };
  const { center, vectorX, vectorY, sweep } = piece;
  return {
    center: flattenPoint(center),
    vectorX: flattenVector(vectorX),
    vectorY: flattenVector(vectorY),
    start: sweep.startRadians,
    sweep: sweep.sweepRadians,
  } satisfies FlatArc;
}
