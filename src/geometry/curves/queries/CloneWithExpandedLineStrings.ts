/*
 * Replaces each line string by its separate segments while the inherited walk rebuilds the
 * collections around them. Other curves are cloned unchanged, as no transform is passed on.
 */
import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import type { AnyCurve } from "#geometry/curves/chains/CurveCollection.ts";
import { LineString3d } from "#geometry/curves/LineString3d.ts";
import { CloneCurvesContext } from "./CloneCurvesContext.ts";

/** Copies a collection, with the segments of its line strings in their place. */
export class CloneWithExpandedLineStrings extends CloneCurvesContext {
  static override clone(target: AnyCurve): AnyCurve | undefined {
    return new CloneWithExpandedLineStrings().build(target);
  }

  protected override doClone(curve: CurvePrimitive): CurvePrimitive | CurvePrimitive[] | undefined {
    // With fewer than two points there is no segment to take its place, so such a line string is
    // cloned whole instead of vanishing.
    return curve instanceof LineString3d && curve.numPoints() > 1
      ? curve.collectCurvePrimitives(undefined, true, true)
      : super.doClone(curve);
  }
}
