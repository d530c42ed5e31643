import { NewtonEvaluatorRtoR } from "./NewtonEvaluatorRtoR.ts";

/**
 * A function along a curve, for searches that begin with the strokes of the curve. While another curve stands in for it
 * there, the function is that of the announced parent.
 */
export abstract class NewtonRtoRStrokeHandler<Curve> extends NewtonEvaluatorRtoR {
  /** The curve that the following strokes only approximate. */
  protected _parentCurvePrimitive: Curve | undefined = undefined;

  startParentCurvePrimitive(curve: Curve): void {
    this._parentCurvePrimitive = curve;
  }

  endParentCurvePrimitive(_curve: Curve): void {
    this._parentCurvePrimitive = undefined;
  }
}
