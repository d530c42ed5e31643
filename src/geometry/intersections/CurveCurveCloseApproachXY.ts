import { DuplicatePolicy, SortedArray } from "#core/collections/SortedArray.ts";
import { CurveIntervalRole, CurveLocationDetail } from "#geometry/curves/CurveLocationDetail.ts";
import { CurveLocationDetailPair } from "#geometry/curves/CurveLocationDetailPair.ts";
import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import { CurveChainWithDistanceIndex } from "#geometry/curves/chains/CurveChainWithDistanceIndex.ts";
import type { CurveCollection } from "#geometry/curves/chains/CurveCollection.ts";
import type { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import { ProxyCurve } from "#geometry/curves/ProxyCurve.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { AnyCurveHandler } from "./AnyCurveHandler.ts";
import { ArcPiece } from "./ArcPiece.ts";
import { type CurvePiece, createPlaceXY, type FootXY } from "./CurvePiece.ts";
import { collectPieces, findAnyPoint } from "./collectPieces.ts";
import { findBoxPairs } from "./findBoxPairs.ts";
import { findParallels, meetPieces } from "./meetPieces.ts";
import { SegmentPiece } from "./SegmentPiece.ts";
import { ViewXY } from "./ViewXY.ts";

/**
 * Finds where two curves are closer than anywhere around, as seen in the xy plane: on a line perpendicular to both, where
 * they cross, and at the ends of either. Give it geometry B, dispatch geometry A to it, and take the results. Nothing is
 * extended.
 *
 * Both details of a pair have the distance in the xy plane as `a`.
 */
export class CurveCurveCloseApproachXY extends AnyCurveHandler {
  private geometryB: GeometryQuery | undefined;
  private maxDistance: number | undefined = undefined;
  private readonly results: SortedArray<CurveLocationDetailPair>;

  /** @param xyTolerance how close two pairs are of which only the first is kept */
  constructor(geometryB: GeometryQuery | undefined, xyTolerance: number = Geometry.smallMetricDistance) {
    super();
    this.geometryB = unwrap(geometryB);
    this.results = new SortedArray(
      CurveLocationDetailPair.comparePairsByPoints(xyTolerance, true),
      DuplicatePolicy.Retain,
    );
  }

  /** The largest distance of a pair. Without it, only places where the curves meet are found. */
  get maxDistanceToAccept(): number | undefined {
    return this.maxDistance;
  }
  set maxDistanceToAccept(distance: number | undefined) {
    this.maxDistance = distance === undefined ? undefined : Math.abs(distance);
  }

  resetGeometry(geometryB: GeometryQuery | undefined): void {
    this.geometryB = unwrap(geometryB);
  }

  /** The pairs found since the last call, sorted by x, then y of the point on geometry A. */
  grabPairedResults(): CurveLocationDetailPair[] {
    return this.results.extractArray();
  }

  protected override handleCurves(geometryA: CurvePrimitive | CurveCollection): void {
    const view = new ViewXY();
    const anyPoint = findAnyPoint(this.geometryB);
    if (!anyPoint) return;
    view.moveOriginTo(anyPoint.x, anyPoint.y, anyPoint.z);
    const piecesA: CurvePiece[] = [];
    const piecesB: CurvePiece[] = [];
    collectPieces(geometryA, false, false, view, piecesA);
    collectPieces(this.geometryB, false, false, view, piecesB);
    const limit = this.maxDistance ?? Geometry.smallMetricDistance;
    const grown = piecesA.map(({ lowX, lowY, highX, highY }) => ({
      lowX: lowX - limit,
      lowY: lowY - limit,
      highX: highX + limit,
      highY: highY + limit,
    }));
    findBoxPairs(grown, piecesB, (a, b) => this.approach(piecesA[a], piecesB[b], limit));
  }

  private approach(a: CurvePiece, b: CurvePiece, limit: number): void {
    const record = (parameterA: number, parameterB: number) =>
      this.record(a, a.toCurveFraction(parameterA), b, b.toCurveFraction(parameterB), limit);
    // One place is enough for a stretch that both share.
    for (const meeting of meetPieces(a, b, Math.min(limit, Geometry.smallMetricDistance))) record(meeting.a, meeting.b);
    if (a instanceof SegmentPiece && b instanceof SegmentPiece) {
      approachSegments(a, b, record);
      return;
    }
    this.projectEnds(a, b, limit, false);
    this.projectEnds(b, a, limit, true);
    if (!(limit > 0)) return;
    if (a instanceof ArcPiece && b instanceof ArcPiece && approachCircles(a, b, record)) return;
    findParallels(a, b, limit, record);
  }

  /** Finds the closest places on one curve to the ends of the other. */
  private projectEnds(from: CurvePiece, to: CurvePiece, limit: number, isReversed: boolean): void {
    if (from instanceof ArcPiece && from.isFullEllipse) return;
    for (const end of [0, 1]) {
      const fraction = from.toCurveFraction(end);
      // The spans of a B-spline have no ends where they join, except for corners.
      const isInside = !(from instanceof SegmentPiece) && fraction !== 0 && fraction !== 1;
      if (isInside && !hasCorner(from.curve, fraction)) continue;
      let target: number | undefined;
      if (to instanceof SegmentPiece) {
        const { x, y } = from.evaluate(end, place);
        target = to.toCurveFraction(to.project(x, y, foot).parameter);
      } else {
        target = to.curve.closestPointXY(from.curve.fractionToPoint(fraction))?.fraction;
      }
      if (target === undefined) continue;
      if (isReversed) this.record(to, target, from, fraction, limit);
      else this.record(from, fraction, to, target, limit);
    }
  }

  private record(a: CurvePiece, fractionA: number, b: CurvePiece, fractionB: number, limit: number): void {
    const pair = new CurveLocationDetailPair(
      CurveLocationDetail.createCurveEvaluatedFraction(a.curve, fractionA),
      CurveLocationDetail.createCurveEvaluatedFraction(b.curve, fractionB),
    );
    const distance = pair.detailA.point.distanceXY(pair.detailB.point);
    if (distance > limit) return;
    pair.detailA.a = pair.detailB.a = distance;
    CurveChainWithDistanceIndex.convertChildDetailToChainDetailSingle(pair, a.chain, b.chain);
    pair.detailA.setIntervalRole(CurveIntervalRole.isolated);
    pair.detailB.setIntervalRole(CurveIntervalRole.isolated);
    this.results.insert(pair);
  }
}

/** Whether a curve goes on in another direction. */
function hasCorner(curve: CurvePrimitive, fraction: number): boolean {
  const step = 1e-7;
  const { direction: before } = curve.fractionToPointAndDerivative(fraction - step);
  const { direction: behind } = curve.fractionToPointAndDerivative(fraction + step);
  return Math.abs(before.angleToXY(behind).radians) > 1e-3;
}

function unwrap(geometry: GeometryQuery | undefined): GeometryQuery | undefined {
  return geometry instanceof ProxyCurve ? unwrap(geometry.proxyCurve) : geometry;
}

type RecordApproach = (a: number, b: number) => void;

/** Segments that don't cross are closest at an end of one of them. */
function approachSegments(a: SegmentPiece, b: SegmentPiece, record: RecordApproach): void {
  let closest = Number.POSITIVE_INFINITY;
  let onA = 0;
  let onB = 0;
  for (const end of [0, 1]) {
    const { x, y } = a.evaluate(end, place);
    b.project(x, y, foot);
    if (foot.distance >= closest) continue;
    closest = foot.distance;
    onA = end;
    onB = foot.parameter;
  }
  for (const end of [0, 1]) {
    const { x, y } = b.evaluate(end, place);
    a.project(x, y, foot);
    if (foot.distance >= closest) continue;
    closest = foot.distance;
    onA = foot.parameter;
    onB = end;
  }
  if (meetPieces(a, b, Geometry.smallMetricDistance).length === 0) record(onA, onB);
}

/** False unless both are circular. They are parallel on the line through their centers. */
function approachCircles(a: ArcPiece, b: ArcPiece, record: RecordApproach): boolean {
  if (a.circleRadius === undefined || b.circleRadius === undefined) return false;
  const x = b.columns[6] / b.columns[8] - a.columns[6] / a.columns[8];
  const y = b.columns[7] / b.columns[8] - a.columns[7] / a.columns[8];
  if (x === 0 && y === 0) return true;
  const onA = findParametersOnDiameter(a, x, y);
  const onB = findParametersOnDiameter(b, x, y);
  for (const parameterA of onA) for (const parameterB of onB) record(parameterA, parameterB);
  return true;
}

function findParametersOnDiameter(arc: ArcPiece, x: number, y: number): number[] {
  const [ux, uy, , vx, vy] = arc.columns;
  const radians = Math.atan2(x * vx + y * vy, x * ux + y * uy);
  return [radians, radians + Math.PI].map((angle) => arc.radiansToParameter(angle)).filter((f) => f >= 0 && f <= 1);
}

// Scratch space: each call overwrites these.
const place = createPlaceXY();
const foot: FootXY = { parameter: 0, distance: 0 };
