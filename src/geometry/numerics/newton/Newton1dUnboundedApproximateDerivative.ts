import { Geometry } from "#geometry/foundation/Geometry.ts";
import type { NewtonEvaluatorRtoR } from "./NewtonEvaluatorRtoR.ts";
import { NewtonIterator } from "./NewtonIterator.ts";

/** How far away, relative to the parameter, the second value for the slope is taken. */
const smallestOffset = 1.0e-10;
const largestOffset = 1.0e-7;

/** Finds a zero of a function from its values alone. The parameter may go anywhere. */
export class Newton1dUnboundedApproximateDerivative extends NewtonIterator {
  private readonly evaluator: NewtonEvaluatorRtoR;
  private x = 0;
  private offset = largestOffset;

  constructor(evaluator: NewtonEvaluatorRtoR, maxIterations: number = 50) {
    super(maxIterations);
    this.evaluator = evaluator;
  }

  /** Sets where to begin. */
  setX(x: number): void {
    this.x = x;
    this.offset = largestOffset;
  }

  getX(): number {
    return this.x;
  }

  protected takeStep(): number {
    const x = this.x;
    const scale = 1 + Math.abs(x);
    if (!this.evaluator.evaluate(x)) return Number.POSITIVE_INFINITY;
    const value = this.evaluator.currentF;
    if (value === 0) return 0;
    const offset = this.offset * scale;
    if (!this.evaluator.evaluate(x + offset)) return Number.POSITIVE_INFINITY;
    const step = (value * offset) / (this.evaluator.currentF - value);
    if (!(Math.abs(step) <= Geometry.largeFractionResult)) return Number.POSITIVE_INFINITY;
    this.x = x - step;
    const size = Math.abs(step) / scale;
    // Much closer than the zero is: at a double one the slope vanishes with the distance.
    this.offset = Geometry.clamp(0.01 * size, smallestOffset, largestOffset);
    return size;
  }
}
