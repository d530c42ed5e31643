import { Geometry } from "#geometry/foundation/Geometry.ts";
import type { NewtonEvaluatorRtoR } from "./NewtonEvaluatorRtoR.ts";
import { NewtonIterator } from "./NewtonIterator.ts";

/** How far away, relative to the parameter, the second value for the slope is taken. */
const smallestOffset = 1.0e-10;
const largestOffset = 1.0e-7;

/** Finds a zero of a function from its values alone. The parameter may go anywhere. */
export class Newton1dUnboundedApproximateDerivative extends NewtonIterator {
  private readonly _evaluator: NewtonEvaluatorRtoR;
  private _x = 0;
  private _offset = largestOffset;

  constructor(evaluator: NewtonEvaluatorRtoR, maxIterations: number = 50) {
    super(maxIterations);
    this._evaluator = evaluator;
  }

  /** Sets where to begin. */
  setX(x: number): void {
    this._x = x;
    this._offset = largestOffset;
  }

  getX(): number {
    return this._x;
  }

  protected takeStep(): number {
    const x = this._x;
    const scale = 1 + Math.abs(x);
    if (!this._evaluator.evaluate(x)) return Number.POSITIVE_INFINITY;
    const value = this._evaluator.currentF;
    if (value === 0) return 0;
    const offset = this._offset * scale;
    if (!this._evaluator.evaluate(x + offset)) return Number.POSITIVE_INFINITY;
    const step = (value * offset) / (this._evaluator.currentF - value);
    if (!(Math.abs(step) <= Geometry.largeFractionResult)) return Number.POSITIVE_INFINITY;
    this._x = x - step;
    const size = Math.abs(step) / scale;
    // Much closer than the zero is: at a double one the slope vanishes with the distance.
    this._offset = Geometry.clamp(0.01 * size, smallestOffset, largestOffset);
    return size;
  }
}
