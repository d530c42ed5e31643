import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";

/**
 * Listens while a curve describes itself, piece by piece (`emitStrokableParts`). Lengths, stroke counts and searches for
 * points are made this way.
 */
export interface IStrokeHandler {
  /** A new curve begins; `undefined` forgets the current one. */
  startCurvePrimitive(curve: CurvePrimitive | undefined): void;
  endCurvePrimitive(curve: CurvePrimitive | undefined): void;

  /** The curve is to be evaluated at this many equal steps between two fractions. A count below 1 means 1. */
  announceIntervalForUniformStepStrokes(
    curve: CurvePrimitive,
    numStrokes: number,
    fraction0: number,
    fraction1: number,
  ): void;

  /** A straight piece of the curve, to be divided into this many strokes. */
  announceSegmentInterval(
    curve: CurvePrimitive,
    point0: Point3d,
    point1: Point3d,
    numStrokes: number,
    fraction0: number,
    fraction1: number,
  ): void;

  /** What follows only approximates this curve: results belong to it, and exact evaluations use it. */
  startParentCurvePrimitive(curve: CurvePrimitive): void;
  endParentCurvePrimitive(curve: CurvePrimitive): void;

  /** A span of a B-spline curve, with its fractions there. Without this operation spans come as uniform steps. */
  announceBezierCurve?(
    bezier: CurvePrimitive,
    numStrokes: number,
    parent: CurvePrimitive,
    spanIndex: number,
    fraction0: number,
    fraction1: number,
  ): void;

  /** True to get the curve itself where it keeps a polyline that approximates it. */
  needPrimaryGeometryForStrokes?(): boolean;
}
