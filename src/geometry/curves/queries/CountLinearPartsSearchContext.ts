/*
 * Walks a curve or a collection of any depth and sorts what it meets into three tallies by class.
 * The static check starts a fresh context, so its answer depends on that one walk alone.
 */
import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import type { AnyCurve } from "#geometry/curves/chains/CurveCollection.ts";
import { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import { LineString3d } from "#geometry/curves/LineString3d.ts";
import { RecursiveCurveProcessor } from "./RecursiveCurveProcessor.ts";

/** Counts straight and other curves. */
export class CountLinearPartsSearchContext extends RecursiveCurveProcessor {
  numLineSegment = 0;
  numLineString = 0;
  numOther = 0;

  /** Whether any curve is neither a segment nor a line string. */
  static hasNonLinearPrimitives(target: AnyCurve): boolean {
    const context = new CountLinearPartsSearchContext();
    target.announceToCurveProcessor(context);
    return context.numOther > 0;
  }

  /**
   * A line string counts once, however many segments it has; an arc goes to `numOther`.
   */
  announceCurvePrimitive(curve: CurvePrimitive): void {
    if (curve instanceof LineSegment3d) this.numLineSegment++;
    else if (curve instanceof LineString3d) this.numLineString++;
    else this.numOther++;
  }
}
