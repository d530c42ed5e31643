import { Geometry } from "#geometry/foundation/Geometry.ts";

/** Repeats the steps of Newton's method until they have become small. */
export abstract class NewtonIterator {
  private readonly maxIterations: number;

  constructor(maxIterations: number) {
    this.maxIterations = maxIterations;
  }

  /** Moves the parameters, and returns by how much in relation to their size: infinite when there is no step to take. */
  protected abstract takeStep(): number;

  /** False when the steps don't get small in time, or one can't be taken. The parameters stay where they have got to. */
  runIterations(): boolean {
    for (let i = 0; i < this.maxIterations; i++) {
      const size = this.takeStep();
      if (size <= Geometry.smallNewtonStep) return true;
      if (!Number.isFinite(size)) return false;
    }
    return false;
  }
}
