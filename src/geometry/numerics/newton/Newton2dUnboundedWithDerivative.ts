import { Vector2d } from "#geometry/foundation/Point2d.ts";
import { SmallSystem } from "#geometry/numerics/SmallSystem.ts";
import type { NewtonEvaluatorRRtoRRD } from "./NewtonEvaluatorRRtoRRD.ts";
import { NewtonIterator } from "./NewtonIterator.ts";

/** Finds a zero of a map from the plane to the plane. The parameters may go anywhere. */
export class Newton2dUnboundedWithDerivative extends NewtonIterator {
  private readonly _evaluator: NewtonEvaluatorRRtoRRD;
  private readonly _step = Vector2d.create();
  private _u = 0;
  private _v = 0;

  constructor(evaluator: NewtonEvaluatorRRtoRRD, maxIterations: number = 50) {
    super(maxIterations);
    this._evaluator = evaluator;
  }

  /** Sets where to begin. */
  setUV(u: number, v: number): void {
    this._u = u;
    this._v = v;
  }

  getU(): number {
    return this._u;
  }

  getV(): number {
    return this._v;
  }

  protected takeStep(): number {
    if (!this._evaluator.evaluate(this._u, this._v)) return Number.POSITIVE_INFINITY;
    const { origin, vectorU, vectorV } = this._evaluator.currentF;
    if (origin.x === 0 && origin.y === 0) return 0;
    const step = this._step;
    if (!SmallSystem.linearSystem2d(vectorU.x, vectorV.x, vectorU.y, vectorV.y, origin.x, origin.y, step)) {
      return Number.POSITIVE_INFINITY;
    }
    const size = Math.max(Math.abs(step.x) / (1 + Math.abs(this._u)), Math.abs(step.y) / (1 + Math.abs(this._v)));
    this._u -= step.x;
    this._v -= step.y;
    return size;
  }
}
