/*
 * Solves for the step that would bring the linearised map to zero, and subtracts it from the
 * parameters. The base class repeats this until the reported size is small. Set the start before
 * each run, since a run continues from where the last one ended.
 */
import { Vector2d } from "#geometry/foundation/Point2d.ts";
import { SmallSystem } from "#geometry/numerics/SmallSystem.ts";
import type { NewtonEvaluatorRRtoRRD } from "./NewtonEvaluatorRRtoRRD.ts";
import { NewtonIterator } from "./NewtonIterator.ts";

/** Finds a zero of a map from the plane to the plane. The parameters may go anywhere. */
export class Newton2dUnboundedWithDerivative extends NewtonIterator {
  private readonly evaluator: NewtonEvaluatorRRtoRRD;
  private readonly step = Vector2d.create();
  private u = 0;
  private v = 0;

  constructor(evaluator: NewtonEvaluatorRRtoRRD, maxIterations: number = 50) {
    super(maxIterations);
    this.evaluator = evaluator;
  }

  /** Sets where to begin. */
  setUV(u: number, v: number): void {
    this.u = u;
    this.v = v;
  }

  getU(): number {
    return this.u;
  }

  getV(): number {
    return this.v;
  }

  protected takeStep(): number {
    if (!this.evaluator.evaluate(this.u, this.v)) return Number.POSITIVE_INFINITY;
    const { origin, vectorU, vectorV } = this.evaluator.currentF;
    // Ends before the system is solved, so an exact zero counts as found even where the
    // derivatives are singular.
    if (origin.x === 0 && origin.y === 0) return 0;
    const step = this.step;
    if (!SmallSystem.linearSystem2d(vectorU.x, vectorV.x, vectorU.y, vectorV.y, origin.x, origin.y, step)) {
      return Number.POSITIVE_INFINITY;
    }
    // Taken before the move: relative for large parameters, nearly absolute around 0.
    const size = Math.max(Math.abs(step.x) / (1 + Math.abs(this.u)), Math.abs(step.y) / (1 + Math.abs(this.v)));
    this.u -= step.x;
    this.v -= step.y;
    return size;
  }
}
