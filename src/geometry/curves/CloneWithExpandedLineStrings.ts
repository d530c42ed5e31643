/*
 * Overrides the base class's copy of a single curve so that it may return an array, which lets one
 * line string give way to several segments.
 */
import { CloneCurvesContext } from "./CloneCurvesContext.ts";
import type { AnyCurve } from "./CurveCollection.ts";
import type { CurvePrimitive } from "./CurvePrimitive.ts";
import { LineString3d } from "./LineString3d.ts";

/** Copies a collection, with the segments of its line strings in their place. */
export class CloneWithExpandedLineStrings extends CloneCurvesContext {
  static override clone(target: AnyCurve): AnyCurve | undefined {
    return new CloneWithExpandedLineStrings().build(target);
  }

  protected override doClone(curve: CurvePrimitive): CurvePrimitive | CurvePrimitive[] | undefined {
    // A line string with fewer than two points has no segment to give, so the base class copies it
    // like other curves.
    return curve instanceof LineString3d && curve.numPoints() > 1
      ? curve.collectCurvePrimitives(undefined, true, true)
      : super.doClone(curve);
  }
}
