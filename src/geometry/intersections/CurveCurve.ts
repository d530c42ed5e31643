import type { CurveLocationDetailPair } from "#geometry/curves/CurveLocationDetailPair.ts";
import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import type { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import type { Matrix4d } from "#geometry/matrices/Matrix4d.ts";
import { CurveCurveCloseApproachXY } from "./CurveCurveCloseApproachXY.ts";
import { CurveCurveIntersectXY } from "./CurveCurveIntersectXY.ts";
import { CurveCurveIntersectXYZ } from "./CurveCurveIntersectXYZ.ts";

/** Where curves and collections of curves meet or come close. Each pair has its `detailA` on the first one. */
export const CurveCurve = {
  /**
   * Where two curves meet as seen in the xy plane, or in that of a map, which may have perspective. Points are on the curves
   * in space. B-splines and spirals are never extended.
   */
  intersectionProjectedXYPairs(
    worldToLocal: Matrix4d | undefined,
    curveA: GeometryQuery,
    extendA: boolean,
    curveB: GeometryQuery,
    extendB: boolean,
    tolerance: number = Geometry.smallMetricDistance,
  ): CurveLocationDetailPair[] {
    const handler = new CurveCurveIntersectXY(worldToLocal, extendA, curveB, extendB, tolerance);
    curveA.dispatchToGeometryHandler(handler);
    return handler.grabPairedResults();
  },

  /** Where two curves meet in space. */
  intersectionXYZPairs(
    curveA: GeometryQuery,
    extendA: boolean,
    curveB: GeometryQuery,
    extendB: boolean,
  ): CurveLocationDetailPair[] {
    const handler = new CurveCurveIntersectXYZ(extendA, curveB, extendB);
    curveA.dispatchToGeometryHandler(handler);
    return handler.grabPairedResults();
  },

  /** Where each curve meets the later ones as seen in the xy plane, in the order of the curves. */
  allIntersectionsAmongPrimitivesXY(
    primitives: readonly CurvePrimitive[],
    tolerance: number = Geometry.smallMetricDistance,
  ): CurveLocationDetailPair[] {
    return CurveCurveIntersectXY.intersectAmong(primitives, tolerance);
  },

  /**
   * Where two curves are closer than anywhere around, as seen in the xy plane, and no farther apart than a distance. It is
   * the `a` of both details.
   */
  closeApproachProjectedXYPairs(
    curveA: GeometryQuery,
    curveB: GeometryQuery,
    maxDistance: number,
  ): CurveLocationDetailPair[] {
    const handler = new CurveCurveCloseApproachXY(curveB);
    handler.maxDistanceToAccept = maxDistance;
    curveA.dispatchToGeometryHandler(handler);
    return handler.grabPairedResults();
  },
};
