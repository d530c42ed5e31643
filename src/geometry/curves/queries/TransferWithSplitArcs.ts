import { Arc3d } from "#geometry/curves/Arc3d.ts";
import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import type { AnyCurve } from "#geometry/curves/chains/CurveCollection.ts";
import { CloneCurvesContext } from "./CloneCurvesContext.ts";

/** Builds a collection of the same structure that holds the same curves, except for full turns, which become two arcs. */
export class TransferWithSplitArcs extends CloneCurvesContext {
  static override clone(target: AnyCurve): AnyCurve | undefined {
    return new TransferWithSplitArcs().build(target);
  }

  protected override doClone(curve: CurvePrimitive): CurvePrimitive | CurvePrimitive[] {
    return curve instanceof Arc3d && curve.sweep.isFullCircle
      ? [curve.clonePartialCurve(0, 0.5), curve.clonePartialCurve(0.5, 1)]
      : curve;
  }
}
