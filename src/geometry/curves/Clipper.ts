import type { Point3d } from "#geometry/foundation/Point3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { Arc3d } from "./Arc3d.ts";
import type { CurvePrimitive } from "./CurvePrimitive.ts";

/** Receives the fractions of a stretch inside a clipper. */
export type AnnounceInterval = (fraction0: number, fraction1: number) => void;

/** Receives the fractions of a stretch inside a clipper, with their curve. */
export type AnnounceCurveInterval = (fraction0: number, fraction1: number, curve: CurvePrimitive) => void;

/** What curves ask of the shapes that clip them. Every operation returns whether it found a stretch inside. */
export interface Clipper {
  /** Whether the point is inside, or outside by no more than a tolerance. A negative tolerance leaves out the boundary. */
  isPointOnOrInside(point: XYAndZ, tolerance?: number): boolean;
  /** For the line from `pointA` (fraction 0) to `pointB` (1), between two fractions. The points are only lent. */
  announceClippedSegmentIntervals(
    fraction0: number,
    fraction1: number,
    pointA: Point3d,
    pointB: Point3d,
    announce?: AnnounceInterval,
  ): boolean;
  announceClippedArcIntervals(arc: Arc3d, announce?: AnnounceCurveInterval): boolean;
  /** For curves that are neither straight nor arcs. */
  announceClippedCurveIntervals?(curve: CurvePrimitive, announce?: AnnounceCurveInterval): boolean;
}
