/*
 * Gathers the curves of a target into a flat list first, then asks each one whether it accepts the
 * transform, and changes them only after all have agreed.
 */
import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import type { AnyCurve } from "#geometry/curves/chains/CurveCollection.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import { RecursiveCurveProcessor } from "./RecursiveCurveProcessor.ts";

/** Transforms all curves, or none when one of them can't take the transform. */
export class TransformInPlaceContext extends RecursiveCurveProcessor {
  private readonly curves: CurvePrimitive[] = [];

  static tryTransformInPlace(target: AnyCurve, transform: Transform): boolean {
    const context = new TransformInPlaceContext();
    target.announceToCurveProcessor(context);
    // This check must finish before the loop below starts, or a refusal would leave some curves
    // already moved.
    if (!context.curves.every((curve) => curve.acceptsTransform(transform))) return false;
    for (const curve of context.curves) curve.tryTransformInPlace(transform);
    return true;
  }

  announceCurvePrimitive(curve: CurvePrimitive): void {
    this.curves.push(curve);
  }
}
