import { CurveLocationDetail } from "#geometry/curves/CurveLocationDetail.ts";
import { CurveLocationDetailPair } from "#geometry/curves/CurveLocationDetailPair.ts";
import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import { CurveChainWithDistanceIndex } from "#geometry/curves/chains/CurveChainWithDistanceIndex.ts";
import type { CurveCollection } from "#geometry/curves/chains/CurveCollection.ts";
import type { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import { ProxyCurve } from "#geometry/curves/ProxyCurve.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Segment1d } from "#geometry/foundation/Segment1d.ts";
import type { Matrix4d } from "#geometry/matrices/Matrix4d.ts";
import { AnyCurveHandler } from "./AnyCurveHandler.ts";
import { ArcPiece } from "./ArcPiece.ts";
import { CoincidentGeometryQuery } from "./CoincidentGeometryQuery.ts";
import type { CurvePiece } from "./CurvePiece.ts";
import { collectPieces, findAnyPoint } from "./collectPieces.ts";
import { type BoxXY, findBoxPairs } from "./findBoxPairs.ts";
import { type Meeting, meetPieces } from "./meetPieces.ts";
import { SegmentPiece } from "./SegmentPiece.ts";
import { ViewXY } from "./ViewXY.ts";

/**
 * Finds where curves meet as seen in the xy plane, or in that of a map. Give it geometry B, dispatch geometry A to it, and
 * take the results.
 *
 * Details name the curves and have points on them in space. Where curves run along each other, the details are stretches
 * from the same end to the same end. Only segments, line strings and arcs are ever extended.
 */
export class CurveCurveIntersectXY extends AnyCurveHandler {
  private readonly worldToLocal: Matrix4d | undefined;
  private readonly coincidence: CoincidentGeometryQuery;
  private geometryB: GeometryQuery | undefined;
  private extendA0: boolean;
  private extendA1: boolean;
  private extendB0: boolean;
  private extendB1: boolean;
  private results: CurveLocationDetailPair[] = [];

  /** @param worldToLocal to the plane in which the curves are seen; it may have perspective */
  constructor(
    worldToLocal: Matrix4d | undefined,
    extendA: boolean,
    geometryB: GeometryQuery | undefined,
    extendB: boolean,
    tolerance: number = Geometry.smallMetricDistance,
  ) {
    super();
    this.worldToLocal = worldToLocal?.clone();
    this.coincidence = CoincidentGeometryQuery.create(tolerance);
    this.geometryB = unwrap(geometryB);
    this.extendA0 = this.extendA1 = extendA;
    this.extendB0 = this.extendB1 = extendB;
  }

  resetGeometryA(extendA0: boolean, extendA1: boolean): void {
    this.extendA0 = extendA0;
    this.extendA1 = extendA1;
  }

  /** Flags that are not given stay. */
  resetGeometryB(
    geometryB: GeometryQuery | undefined,
    extendB0: boolean = this.extendB0,
    extendB1: boolean = this.extendB1,
  ): void {
    this.geometryB = unwrap(geometryB);
    this.extendB0 = extendB0;
    this.extendB1 = extendB1;
  }

  /** The pairs found since the last call, in the order of geometry A, then of geometry B. */
  grabPairedResults(): CurveLocationDetailPair[] {
    const { results } = this;
    this.results = [];
    return results;
  }

  protected override handleCurves(geometryA: CurvePrimitive | CurveCollection): void {
    const view = new ViewXY(this.worldToLocal);
    const anyPoint = findAnyPoint(this.geometryB);
    if (!anyPoint) return;
    view.moveOriginTo(anyPoint.x, anyPoint.y, anyPoint.z);
    const piecesA: CurvePiece[] = [];
    const piecesB: CurvePiece[] = [];
    collectPieces(geometryA, this.extendA0, this.extendA1, view, piecesA);
    collectPieces(this.geometryB, this.extendB0, this.extendB1, view, piecesB);
    const found = new MeetingCollector(this.coincidence);
    const { tolerance } = this.coincidence;
    findBoxPairs(growBoxes(piecesA, tolerance), piecesB, (a, b) => found.addMeetings(piecesA[a], piecesB[b]));
    for (const pair of found.pairs) this.results.push(pair);
  }

  /**
   * The pairs of all curves with all later ones, in this order. A curve is not tested against itself.
   */
  static intersectAmong(
    curves: readonly CurvePrimitive[],
    tolerance: number = Geometry.smallMetricDistance,
  ): CurveLocationDetailPair[] {
    const view = new ViewXY();
    const start = curves.at(0)?.startPoint();
    if (!start) return [];
    view.moveOriginTo(start.x, start.y, start.z);
    const pieces: CurvePiece[] = [];
    const curveIndices: number[] = [];
    curves.forEach((curve, i) => {
      collectPieces(curve, false, false, view, pieces);
      while (curveIndices.length < pieces.length) curveIndices.push(i);
    });
    const found = new MeetingCollector(CoincidentGeometryQuery.create(tolerance));
    const pairs: [number, number, CurvePiece, CurvePiece][] = [];
    findBoxPairs(growBoxes(pieces, tolerance), pieces, (a, b) => {
      if (curveIndices[a] < curveIndices[b]) pairs.push([curveIndices[a], curveIndices[b], pieces[a], pieces[b]]);
    });
    // The pieces of one curve are together, but not yet those pairs that belong to the same second curve.
    pairs.sort((p, q) => p[0] - q[0] || p[1] - q[1]);
    for (const [, , a, b] of pairs) found.addMeetings(a, b);
    return found.pairs;
  }
}

function unwrap(geometry: GeometryQuery | undefined): GeometryQuery | undefined {
  return geometry instanceof ProxyCurve ? unwrap(geometry.proxyCurve) : geometry;
}

function growBoxes(pieces: readonly CurvePiece[], margin: number): BoxXY[] {
  return pieces.map(({ lowX, lowY, highX, highY }) => ({
    lowX: lowX - margin,
    lowY: lowY - margin,
    highX: highX + margin,
    highY: highY + margin,
  }));
}

/** Makes details of the meetings of pieces. What two neighbouring pieces both find at their joint is kept once. */
class MeetingCollector {
  readonly pairs: CurveLocationDetailPair[] = [];
  private readonly coincidence: CoincidentGeometryQuery;
  private readonly atJoints = new Map<number, CurveLocationDetailPair[]>();

  constructor(coincidence: CoincidentGeometryQuery) {
    this.coincidence = coincidence;
  }

  addMeetings(a: CurvePiece, b: CurvePiece): void {
    for (const meeting of meetPieces(a, b, this.coincidence.tolerance)) {
      const pair = meeting.a1 === undefined ? createPair(a, b, meeting) : this.createStretch(a, b, meeting);
      if (!pair) continue;
      const isAtJoint =
        meeting.a1 === undefined &&
        (isJoint(a, meeting.a) || isJoint(b, meeting.b) || a.chain !== undefined || b.chain !== undefined);
      CurveChainWithDistanceIndex.convertChildDetailToChainDetailSingle(pair, a.chain, b.chain);
      if (isAtJoint && this.isRepeated(pair)) continue;
      this.pairs.push(pair);
    }
  }

  private createStretch(a: CurvePiece, b: CurvePiece, meeting: Meeting): CurveLocationDetailPair | undefined {
    const { a: a0, b: b0, a1 = a0, b1 = b0 } = meeting;
    const f0 = a.toCurveFraction(a0);
    const f1 = a.toCurveFraction(a1);
    const g0 = b.toCurveFraction(b0);
    const g1 = b.toCurveFraction(b1);
    const isEven =
      (a instanceof SegmentPiece && b instanceof SegmentPiece) || (a instanceof ArcPiece && b instanceof ArcPiece);
    if (isEven) {
      // The fractions of A at which B would have its own fractions 0 and 1
      const rate = (f1 - f0) / (g1 - g0);
      const start = f0 - g0 * rate;
      const pair = this.coincidence.createDetailPair(a.curve, b.curve, Segment1d.create(f0, f1), start, start + rate);
      if (pair) return pair;
    }
    return new CurveLocationDetailPair(
      CurveLocationDetail.createCurveEvaluatedFractionFraction(a.curve, f0, f1),
      CurveLocationDetail.createCurveEvaluatedFractionFraction(b.curve, g0, g1),
    );
  }

  private isRepeated(pair: CurveLocationDetailPair): boolean {
    const { detailA, detailB } = pair;
    const key = Math.round(detailA.fraction * 1e6);
    for (let i = key - 1; i <= key + 1; i++) {
      for (const known of this.atJoints.get(i) ?? []) {
        if (known.detailA.isSameCurveAndFraction(detailA) && known.detailB.isSameCurveAndFraction(detailB)) return true;
      }
    }
    const list = this.atJoints.get(key);
    if (list) list.push(pair);
    else this.atJoints.set(key, [pair]);
    return false;
  }
}

/** Whether the piece ends there, with another piece of the same curve after it. */
function isJoint(piece: CurvePiece, parameter: number): boolean {
  const fraction = piece.toCurveFraction(parameter);
  return (parameter < 1e-9 || parameter > 1 - 1e-9) && fraction > 0 && fraction < 1;
}

function createPair(a: CurvePiece, b: CurvePiece, meeting: Meeting): CurveLocationDetailPair {
  return new CurveLocationDetailPair(
    CurveLocationDetail.createCurveEvaluatedFraction(a.curve, a.toCurveFraction(meeting.a)),
    CurveLocationDetail.createCurveEvaluatedFraction(b.curve, b.toCurveFraction(meeting.b)),
  );
}
