import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import { CurveChain } from "#geometry/curves/chains/CurveChain.ts";
import type { AnyCurve } from "#geometry/curves/chains/CurveCollection.ts";
import { RecursiveCurveProcessorWithStack } from "./RecursiveCurveProcessor.ts";

/** Finds the largest gap between curves that should meet. */
export class GapSearchContext extends RecursiveCurveProcessorWithStack {
  private _maxGap = 0;

  /**
   * The largest distance between the end of a curve and the start of the next one in its chain. In a loop the first curve
   * is next to the last; a path may be open there.
   */
  static maxGap(target: AnyCurve): number {
    const context = new GapSearchContext();
    target.announceToCurveProcessor(context);
    return context._maxGap;
  }

  announceCurvePrimitive(curve: CurvePrimitive, indexInParent: number): void {
    const parent = this._stack.at(-1);
    if (!(parent instanceof CurveChain)) return;
    const next = parent.cyclicCurvePrimitive(indexInParent + 1, parent.isAnyRegion());
    if (next) this._maxGap = Math.max(this._maxGap, curve.endPoint().distance(next.startPoint()));
  }
}
