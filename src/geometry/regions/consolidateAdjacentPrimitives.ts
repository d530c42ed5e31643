/*
 * Shortens chains of curves in place: neighbouring segments and line strings become one curve, and
 * so do arcs that carry on along one ellipse. Collections are walked down to their chains, and
 * each chain's child array is refilled with the results. One pass from front to back grows a run
 * as far as it goes; a loop may first be rotated so that no run is split between the end and the
 * start of the array. Nothing is returned, so callers find the change in the chain they passed.
 */
import { Arc3d } from "#geometry/curves/Arc3d.ts";
import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import { CurveChain } from "#geometry/curves/chains/CurveChain.ts";
import { CurveCollection } from "#geometry/curves/chains/CurveCollection.ts";
import { Loop } from "#geometry/curves/chains/Loop.ts";
import type { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import { LineString3d } from "#geometry/curves/LineString3d.ts";
import { AngleSweep } from "#geometry/foundation/AngleSweep.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import { PolylineOps } from "#geometry/polygons/PolylineOps.ts";

/** What may be joined. */
export interface ConsolidateAdjacentPrimitivesOptions {
  /** Segments and line strings, to one line string. */
  readonly consolidateLinearGeometry?: boolean;
  /** Arcs that continue each other on one ellipse. */
  readonly consolidateCompatibleArcs?: boolean;
  /** The last and the first curve of a loop too, which may then start elsewhere. */
  readonly consolidateLoopSeam?: boolean;
  /** Keep points on straight lines. */
  readonly disableLinearCompression?: boolean;
  /**
   * Decides which points in a run of lines count as one, and also how far apart the ends and
   * centers of two arcs may be.
   */
  readonly duplicatePointTolerance?: number;
  readonly colinearPointTolerance?: number;
}

/** These options with their defaults, to change some. */
export class ConsolidateAdjacentCurvePrimitivesOptions implements Required<ConsolidateAdjacentPrimitivesOptions> {
  consolidateLinearGeometry: boolean = true;
  consolidateCompatibleArcs: boolean = true;
  consolidateLoopSeam: boolean = false;
  disableLinearCompression: boolean = false;
  duplicatePointTolerance: number = Geometry.smallMetricDistance;
  colinearPointTolerance: number = Geometry.smallMetricDistance;
}

/** Joins neighbours that continue each other, in a chain or in all chains of a collection. They bound the same area. */
export function consolidateAdjacentPrimitives(
  curves: GeometryQuery,
  options: ConsolidateAdjacentPrimitivesOptions = {},
): void {
  // Geometry that is neither a chain nor a collection is left as it is.
  if (curves instanceof CurveChain) joinChildren(curves, fillOptions(options));
  else if (curves instanceof CurveCollection) {
    for (const child of curves.children) consolidateAdjacentPrimitives(child, options);
  }
}

type Settings = Required<ConsolidateAdjacentPrimitivesOptions>;

/** Options that are missing or `undefined` get their defaults. */
function fillOptions(options: ConsolidateAdjacentPrimitivesOptions): Settings {
  // `Object.assign` copies `undefined` as well, which would wipe out a default, so such entries go
  // first.
  const given = Object.entries(options).filter(([, value]) => value !== undefined);
  return Object.assign(new ConsolidateAdjacentCurvePrimitivesOptions(), Object.fromEntries(given));
}

/**
 * Replaces the children by their joined runs. A curve that joins with nothing passes through,
 * though a lone line string is still compressed when linear geometry is consolidated.
 */
function joinChildren(chain: CurveChain, settings: Settings): void {
  const { children } = chain;
  const joinsSeam = settings.consolidateLoopSeam && chain instanceof Loop;
  // The search compares each curve with the one before it, the first with the last. If A1
  // continues into A2 in [A2, B, A1], the first break is at index 1, and the rotation gives [B,
  // A1, A2]. The result is -1 when all curves join and 0 when the start is a break already;
  // neither needs a rotation.
  if (joinsSeam) {
    // A loop that begins where two curves don't continue each other needs no more care, unless there is no such place.
    const start = children.findIndex(
      (curve, i) => !canJoin(children[i > 0 ? i - 1 : children.length - 1], curve, settings),
    );
    if (start > 0) children.push(...children.splice(0, start));
  }
  const joined: CurvePrimitive[] = [];
  for (let i = 0; i < children.length; ) {
    const curve = children[i];
    let end = i + 1;
    if (settings.consolidateLinearGeometry && isLinear(curve)) {
      while (end < children.length && isLinear(children[end])) end++;
      joined.push(
        joinLinear(children.slice(i, end).filter(isLinear), joinsSeam && end - i === children.length, settings),
      );
    } else {
      let arc = curve;
      while (end < children.length) {
        // Tests against the arc grown so far, not just the last child, so the total sweep stays
        // within one turn.
        const longer = settings.consolidateCompatibleArcs && joinArcs(arc, children[end], settings);
        if (!longer) break;
        arc = longer;
        end++;
      }
      joined.push(arc);
    }
    i = end;
  }
  // Refills the same array, because the chain holds on to it.
  children.splice(0, children.length, ...joined);
}

function isLinear(curve: CurvePrimitive): curve is LineSegment3d | LineString3d {
  return curve instanceof LineSegment3d || curve instanceof LineString3d;
}

function canJoin(curve: CurvePrimitive, next: CurvePrimitive, settings: Settings): boolean {
  if (settings.consolidateLinearGeometry && isLinear(curve)) return isLinear(next);
  return settings.consolidateCompatibleArcs && joinArcs(curve, next, settings) !== undefined;
}

/**
 * Strings the points of a run together, drops repeated ones and then those on straight lines. Two
 * remaining points make a segment, other counts a line string.
 */
function joinLinear(
  curves: readonly (LineSegment3d | LineString3d)[],
  isWholeLoop: boolean,
  settings: Settings,
): CurvePrimitive {
  const { disableLinearCompression, duplicatePointTolerance, colinearPointTolerance } = settings;
  let points: Point3d[] = [];
  for (const curve of curves) {
    const own = curve instanceof LineSegment3d ? [curve.startPoint(), curve.endPoint()] : curve.points;
    for (const point of own) {
      // A point within the tolerance of the last one kept is skipped, such as the start of a curve
      // at the end of the one before.
      if (disableLinearCompression || !points.at(-1)?.isAlmostEqual(point, duplicatePointTolerance)) points.push(point);
      // Ends stay where they are.
      else if (point === own.at(-1) && points.length > 1) points[points.length - 1] = point;
    }
  }
  if (!disableLinearCompression) {
    const compress = () => {
      points = PolylineOps.compressByPerpendicularDistance(points, colinearPointTolerance);
    };
    compress();
    // Compression keeps the first and last point, even in the middle of an edge. A square begun at
    // M on edge DA is M A B C D M; rotated and closed again it is A B C D M A, and now M can go. A
    // closed triangle has just 4 points, so it has none to spare.
    if (isWholeLoop && points.length > 4) {
      // Once more from another corner, which finds out whether the first one is any.
      points.pop();
      points.push(...points.splice(0, 1));
      points.push(points[0].clone());
      compress();
    }
  }
  return points.length === 2 ? LineSegment3d.create(points[0], points[1]) : LineString3d.createPoints(points);
}

/** The arc that two arcs make up; `undefined` when they don't. */
function joinArcs(curve: CurvePrimitive, next: CurvePrimitive, settings: Settings): Arc3d | undefined {
  if (!(curve instanceof Arc3d && next instanceof Arc3d)) return undefined;
  const tolerance = settings.duplicatePointTolerance;
  if (!curve.endPoint().isAlmostEqual(next.startPoint(), tolerance)) return undefined;
  if (!curve.center.isAlmostEqual(next.center, tolerance)) return undefined;
  const local = curve.otherArcAsLocalVectors(next);
  if (!local) return undefined;
  const { vector0, vector90 } = local;
  // The local vectors are measured in units of the first arc's own vectors, where its ellipse is
  // the unit circle. The tolerance is scaled to match: 0.001 with a longest vector of 10 becomes
  // 0.0001. The second arc fits if its vectors are perpendicular unit vectors in that plane.
  const limit = tolerance / curve.maxVectorLength();
  const isSameEllipse =
    Math.abs(vector0.magnitude() - 1) <= limit &&
    Math.abs(vector90.magnitude() - 1) <= limit &&
    Math.abs(vector0.dotProduct(vector90)) <= limit &&
    Math.abs(vector0.z) + Math.abs(vector90.z) <= limit;
  if (!isSameEllipse) return undefined;
  // The second arc's vectors may run the other way round. With sign -1, its sweep of -90° is a
  // turn of +90° in the angles of the first.
  const sign = vector0.crossProduct(vector90).z > 0 ? 1 : -1;
  const turn = sign * next.sweep.sweepRadians;
  const { startRadians, endRadians, sweepRadians } = curve.sweep;
  // Arcs that double back are refused, and so are those that overlap after a full turn: 200° and
  // 160° join, 200° and 170° don't.
  if (turn * sweepRadians <= 0 || Math.abs(turn + sweepRadians) > 2 * Math.PI + 1e-9) return undefined;
  const arc = curve.clone();
  const isFull = Math.abs(turn + sweepRadians) > 2 * Math.PI - 1e-9;
  // A full turn is set from the start angle, so rounding leaves no gap or overlap.
  const end = isFull ? startRadians + Math.sign(turn) * 2 * Math.PI : endRadians + turn;
  return Arc3d.create(arc.center, arc.vector0, arc.vector90, AngleSweep.createStartEndRadians(startRadians, end));
}
