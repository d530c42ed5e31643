import type { CurveLocationDetail } from "#geometry/curves/CurveLocationDetail.ts";
import type { CurveLocationDetailPair } from "#geometry/curves/CurveLocationDetailPair.ts";
import { CurveOps } from "#geometry/curves/CurveOps.ts";
import { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import { CurveCollection } from "#geometry/curves/chains/CurveCollection.ts";
import type { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Vector3d } from "#geometry/foundation/Point3d.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Matrix4d } from "#geometry/matrices/Matrix4d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { AnyCurveHandler } from "./AnyCurveHandler.ts";
import { CurveCurveIntersectXY } from "./CurveCurveIntersectXY.ts";

/** Directions from which hardly any curves hide each other. */
const viewDirections = [Vector3d.create(0.3719, 0.5417, 0.7538), Vector3d.create(-0.6143, 0.2291, 0.5527)];

/**
 * Finds where curves meet in space. Give it geometry B, dispatch geometry A to it, and take the results. Curves that pass
 * each other at a distance don't meet.
 *
 * Curves in one plane are seen from its normal. Others are seen from some direction, and what meets there but not in space
 * is dropped.
 */
export class CurveCurveIntersectXYZ extends AnyCurveHandler {
  private readonly extendA: boolean;
  private readonly extendB: boolean;
  private readonly tolerance: number;
  private geometryB: GeometryQuery | undefined;
  private results: CurveLocationDetailPair[] = [];

  constructor(
    extendA: boolean,
    geometryB: GeometryQuery | undefined,
    extendB: boolean,
    tolerance: number = Geometry.smallMetricDistance,
  ) {
    super();
    this.extendA = extendA;
    this.extendB = extendB;
    this.geometryB = geometryB;
    this.tolerance = tolerance;
  }

  resetGeometry(geometryB: GeometryQuery | undefined): void {
    this.geometryB = geometryB;
  }

  /** The pairs found since the last call. */
  grabPairedResults(): CurveLocationDetailPair[] {
    const { results } = this;
    this.results = [];
    return results;
  }

  protected override handleCurves(geometryA: CurvePrimitive | CurveCollection): void {
    const { geometryB } = this;
    if (!(geometryB instanceof CurvePrimitive || geometryB instanceof CurveCollection)) return;
    const plane = CurveOps.isPlanar([geometryA, geometryB], { maxDeviation: 0.1 * this.tolerance })?.inverse();
    const views = plane ? [plane] : viewDirections.map(createView);
    const first = this.results.length;
    for (const view of views) {
      const handler = new CurveCurveIntersectXY(
        Matrix4d.createTransform(view),
        this.extendA,
        geometryB,
        this.extendB,
        this.tolerance,
      );
      geometryA.dispatchToGeometryHandler(handler);
      let hidesCurves = false;
      for (const pair of handler.grabPairedResults()) {
        if (this.isInSpace(pair)) {
          if (!this.results.some((known, i) => i >= first && isSame(known, pair))) this.results.push(pair);
        } else if (pair.detailA.isInterval() || isTouchIn(view, pair)) {
          hidesCurves = true;
        }
      }
      if (!hidesCurves) return;
    }
  }

  private isInSpace({ detailA, detailB }: CurveLocationDetailPair): boolean {
    if (detailA.point.distance(detailB.point) > this.tolerance) return false;
    return !detailA.point1 || !detailB.point1 || detailA.point1.distance(detailB.point1) <= this.tolerance;
  }
}

/** Whether the curves only seem to touch in a view. Of two crossings there, one place between them is found. */
function isTouchIn(view: Transform, { detailA, detailB }: CurveLocationDetailPair): boolean {
  const [tangentA, tangentB] = [detailA, detailB].map(({ curve, fraction }) => {
    const direction = curve?.fractionToPointAndDerivative(fraction).direction ?? Vector3d.createZero();
    return view.multiplyVector(direction);
  });
  const sine = tangentA.crossProductXY(tangentB) / (tangentA.magnitudeXY() * tangentB.magnitudeXY());
  return !(Math.abs(sine) > 0.01);
}

function createView(direction: Vector3d): Transform {
  return Transform.createRefs(undefined, Matrix3d.createRigidHeadsUp(direction).transpose());
}

function isSame(pair: CurveLocationDetailPair, other: CurveLocationDetailPair): boolean {
  const isSameDetail = (a: CurveLocationDetail, b: CurveLocationDetail) =>
    a.curve === b.curve && Math.abs(a.fraction - b.fraction) < 1e-8;
  return isSameDetail(pair.detailA, other.detailA) && isSameDetail(pair.detailB, other.detailB);
}
