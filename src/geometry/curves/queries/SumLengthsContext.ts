/*
 * Adds up `curveLength` over a curve or all curves in a collection of any depth, with a fresh
 * context for each call.
 */
import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import type { AnyCurve } from "#geometry/curves/chains/CurveCollection.ts";
import { RecursiveCurveProcessor } from "./RecursiveCurveProcessor.ts";

/** Adds up the lengths of curves. */
export class SumLengthsContext extends RecursiveCurveProcessor {
  private sum = 0;

  static sumLengths(target: AnyCurve): number {
    const context = new SumLengthsContext();
    target.announceToCurveProcessor(context);
    return context.sum;
  }

  /**
   * Gaps between neighbouring curves add nothing, and an empty collection gives 0.
   */
  announceCurvePrimitive(curve: CurvePrimitive): void {
    this.sum += curve.curveLength();
  }
}
