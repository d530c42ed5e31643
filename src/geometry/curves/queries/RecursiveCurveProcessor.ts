import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import type { CurveCollection } from "#geometry/curves/chains/CurveCollection.ts";

/**
 * Does something with every curve in a collection of any depth, in order. Hand it to `announceToCurveProcessor` of a
 * curve or a collection.
 */
export abstract class RecursiveCurveProcessor {
  /** @param indexInParent where the curve is among the children of its collection; -1 for a curve on its own */
  abstract announceCurvePrimitive(curve: CurvePrimitive, indexInParent: number): void;

  /** Called before the children of a collection. */
  startCurveCollection(_collection: CurveCollection): void {}

  /** Called after the children of a collection. */
  endCurveCollection(_collection: CurveCollection): void {}
}

/** A processor that knows the collections around the current curve. */
export abstract class RecursiveCurveProcessorWithStack extends RecursiveCurveProcessor {
  /** The innermost one is last. */
  protected readonly _stack: CurveCollection[] = [];

  override startCurveCollection(collection: CurveCollection): void {
    this._stack.push(collection);
  }

  override endCurveCollection(_collection: CurveCollection): void {
    this._stack.pop();
  }
}
