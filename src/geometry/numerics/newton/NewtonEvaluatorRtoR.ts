/** A function of one number whose zeros are wanted. */
export abstract class NewtonEvaluatorRtoR {
  /** The value that the last successful evaluation found. */
  currentF = 0;

  /** Sets `currentF` to the value at x; false where there is none. */
  abstract evaluate(x: number): boolean;
}
