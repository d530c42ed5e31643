/*
 * Breaks curves down into the pieces that are intersected, as seen through a view. `collectPieces`
 * walks through collections and hands each curve to `collectFromCurve`, which picks the kind of
 * piece by the kind of curve and goes back to `collectPieces` for the path of a chain. Pieces are
 * only appended to the list of the caller. `findAnyPoint` walks through the same kinds of geometry
 * but stops at the first point.
 */
import { BezierCurveBase } from "#geometry/bspline/BezierCurveBase.ts";
import { BSplineCurve3dBase } from "#geometry/bspline/BSplineCurve3dBase.ts";
import { Arc3d } from "#geometry/curves/Arc3d.ts";
import { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import { CurveChainWithDistanceIndex } from "#geometry/curves/chains/CurveChainWithDistanceIndex.ts";
import { CurveCollection } from "#geometry/curves/chains/CurveCollection.ts";
import { Loop } from "#geometry/curves/chains/Loop.ts";
import { Path } from "#geometry/curves/chains/Path.ts";
import type { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import { LineString3d } from "#geometry/curves/LineString3d.ts";
import { ProxyCurve } from "#geometry/curves/ProxyCurve.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { ArcPiece } from "./ArcPiece.ts";
import { BezierPiece } from "./BezierPiece.ts";
import type { CurvePiece } from "./CurvePiece.ts";
import { EvaluatedPiece } from "./EvaluatedPiece.ts";
import { SegmentPiece } from "./SegmentPiece.ts";
import type { ViewXY } from "./ViewXY.ts";

/**
 * Appends the pieces of a curve or of all curves in a collection, in order.
 *
 * Only the first curve of a path is extended before its start, and only the last one beyond its end; a loop isn't
 * extended at all.
 */
export function collectPieces(
  geometry: GeometryQuery | undefined,
  extends0: boolean,
  extends1: boolean,
  view: ViewXY,
  pieces: CurvePiece[],
  chain?: CurveChainWithDistanceIndex,
): void {
  // Geometry that is neither a curve nor a collection, `undefined` included, adds nothing.
  if (geometry instanceof CurvePrimitive) {
    collectFromCurve(geometry, extends0, extends1, view, pieces, chain);
  } else if (geometry instanceof CurveCollection) {
    const { children } = geometry;
    const last = children.length - 1;
    children.forEach((child, i) => {
      const isPath = geometry instanceof Path;
      const isLoop = geometry instanceof Loop;
      // With both flags set, the three curves of a path get true and false, false and false, then
      // false and true. Other collections pass the flags on to each child, and a loop among them
      // clears them for itself.
      const childExtends0 = extends0 && !isLoop && (!isPath || i === 0);
      const childExtends1 = extends1 && !isLoop && (!isPath || i === last);
      collectPieces(child, childExtends0, childExtends1, view, pieces, chain);
    });
  }
}

function collectFromCurve(
  curve: CurvePrimitive,
  extends0: boolean,
  extends1: boolean,
  view: ViewXY,
  pieces: CurvePiece[],
  chain: CurveChainWithDistanceIndex | undefined,
): void {
  if (curve instanceof CurveChainWithDistanceIndex) {
    // The pieces refer to the curves inside the path and to this chain, which takes the place of
    // any chain around it.
    collectPieces(curve.path, extends0, extends1, view, pieces, curve);
    return;
  }
  // A proxy has the fractions of the curve behind it.
  let exact = curve;
  // Proxies may be nested. Only the shape comes from `exact`: the pieces still get `curve`, so
  // that they refer to the curve that was passed in.
  while (exact instanceof ProxyCurve) exact = exact.proxyCurve;
  if (exact instanceof LineSegment3d) {
    const { point0Ref: start, point1Ref: end } = exact;
    view.project(start.x, start.y, start.z, 1, ends, 0);
    view.project(end.x, end.y, end.z, 1, ends, 3);
    pieces.push(new SegmentPiece(curve, chain, 0, 1, extends0, extends1, ends));
  } else if (exact instanceof LineString3d) {
    const count = exact.numPoints();
    for (let i = 0; i < count; i++) {
      const { x, y, z } = exact.pointAt(i, scratchPoint) ?? scratchPoint;
      // The end of the previous segment becomes the start of this one, so each point is projected
      // once. The first round only fills the second half of `ends`, and a single point therefore
      // makes no piece.
      ends.copyWithin(0, 3);
      view.project(x, y, z, 1, ends, 3);
      if (i === 0) continue;
      // Each segment takes an equal share of the fractions, whatever its length: with 5 points,
      // the second one runs from 0.25 to 0.5.
      const fraction0 = (i - 1) / (count - 1);
      const fraction1 = i / (count - 1);
      const isLast = i === count - 1;
      pieces.push(new SegmentPiece(curve, chain, fraction0, fraction1, extends0 && i === 1, extends1 && isLast, ends));
    }
  } else if (exact instanceof Arc3d) {
    pieces.push(new ArcPiece(curve, exact, chain, extends0, extends1, view));
  } else if (exact instanceof BSplineCurve3dBase) {
    // The flags for extension aren't passed on from here down: `isExtended` accepts only straight
    // pieces and arcs.
    for (const span of exact.collectBezierSpans(false)) {
      // A span counts from 0 to 1 by itself, so its ends are converted to fractions of the whole
      // spline.
      const fraction0 = span.fractionToParentFraction(0);
      pieces.push(new BezierPiece(curve, span, chain, fraction0, span.fractionToParentFraction(1), view));
    }
  } else if (exact instanceof BezierCurveBase) {
    pieces.push(new BezierPiece(curve, exact, chain, 0, 1, view));
  } else {
    pieces.push(new EvaluatedPiece(curve, chain, view));
  }
}

/** Any point of the curves, or `undefined` when there is none. */
export function findAnyPoint(geometry: GeometryQuery | undefined): Point3d | undefined {
  if (geometry instanceof CurvePrimitive) return geometry.startPoint();
  if (!(geometry instanceof CurveCollection)) return undefined;
  for (const child of geometry.children) {
    const point = findAnyPoint(child);
    // A collection without any curve gives `undefined`, and the search goes on with the next
    // child.
    if (point) return point;
  }
  return undefined;
}

// Scratch space: each call overwrites these.
const ends = new Float64Array(6);
/**
 * Its coordinates are read out at once, before the next point overwrites them.
 */
const scratchPoint = new Point3d();
