import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import type { AnyCurve } from "#geometry/curves/chains/CurveCollection.ts";
import { RecursiveCurveProcessor } from "./RecursiveCurveProcessor.ts";

/** Adds up the lengths of curves. */
export class SumLengthsContext extends RecursiveCurveProcessor {
  private _sum = 0;

  static sumLengths(target: AnyCurve): number {
    const context = new SumLengthsContext();
    target.announceToCurveProcessor(context);
    return context._sum;
  }

  announceCurvePrimitive(curve: CurvePrimitive): void {
    this._sum += curve.curveLength();
  }
}
