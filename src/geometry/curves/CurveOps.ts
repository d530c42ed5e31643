import { Geometry } from "#geometry/foundation/Geometry.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import { CurvePrimitive } from "./CurvePrimitive.ts";
import { type AnyCurve, CurveCollection } from "./chains/CurveCollection.ts";
import { MultiChainCollector } from "./chains/MultiChainCollector.ts";
import type { LineString3d } from "./LineString3d.ts";
import {
  type CurvesOrPoints,
  computeLocalRange,
  extendRange,
  findFrameOfPlanarCurves,
} from "./queries/computeLocalRange.ts";
import type { StrokeOptions } from "./strokes/StrokeOptions.ts";

export interface PlanarityOptions {
  /** Receives the frame. */
  readonly localToWorld?: Transform;
  /** How far apart the planes may be between which everything lies. */
  readonly maxDeviation?: number;
}

/** Operations on loose curves. */
export const CurveOps = {
  /** The total length of curves, collections and arrays of them at any depth; anything else has none. */
  sumLengths(curves: unknown): number {
    if (curves instanceof CurvePrimitive) return curves.curveLength();
    if (curves instanceof CurveCollection) return curves.sumLengths();
    return Array.isArray(curves) ? curves.reduce((sum: number, item) => sum + CurveOps.sumLengths(item), 0) : 0;
  },

  /**
   * Joins curves wherever their ends meet: one chain, a bag of them, or `undefined` without curves. The result depends on
   * the order of the curves, which are not copied.
   * @param planeTolerance how far a closed chain may be from a plane to become a loop; without it none does
   */
  collectChains(
    fragments: readonly CurvePrimitive[],
    gapTolerance: number = Geometry.smallMetricDistance,
    planeTolerance?: number,
  ): AnyCurve | undefined {
    const collector = new MultiChainCollector(gapTolerance, planeTolerance);
    for (const fragment of fragments) collector.captureCurve(fragment);
    return collector.grabResult(true);
  },

  /** Like `collectChains`, but hands the strokes of each chain to the callback. */
  collectChainsAsLineString3d(
    fragments: readonly CurvePrimitive[],
    announceChain: (chain: LineString3d) => void,
    strokeOptions?: StrokeOptions,
    gapTolerance: number = Geometry.smallMetricDistance,
  ): void {
    const collector = new MultiChainCollector(gapTolerance);
    for (const fragment of fragments) collector.captureCurve(fragment);
    collector.announceChainsAsLineString3d(announceChain, strokeOptions);
  },

  computeLocalRange,

  /** The frame of coplanar curves or points, with all of them in its xy plane; `undefined` when they aren't coplanar. */
  isPlanar(curves: CurvesOrPoints, options: PlanarityOptions = {}): Transform | undefined {
    const { maxDeviation = Geometry.smallMetricDistance, localToWorld } = options;
    return findFrameOfPlanarCurves(curves, maxDeviation, localToWorld);
  },

  extendRange,
};
