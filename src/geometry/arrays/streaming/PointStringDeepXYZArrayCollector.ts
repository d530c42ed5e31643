import type { MultiLineStringDataVariant } from "#geometry/foundation/MultiLineStringDataVariant.ts";

/** Leaves in arrays of any nesting. */
export type DeepArray<T> = T | DeepArray<T>[];

/** Rebuilds the nesting of the points, with something else in place of each point. */
export class PointStringDeepXYZArrayCollector<T> {
  private readonly xyzFunction: (x: number, y: number, z: number) => T;
  /** The result, then the lists of the open chains, the innermost last. */
  private readonly resultStack: DeepArray<T>[][] = [[]];

  /** @param xyzFunction makes what takes the place of a point */
  constructor(xyzFunction: (x: number, y: number, z: number) => T) {
    this.xyzFunction = xyzFunction;
  }

  startChain(_chainData: MultiLineStringDataVariant, _isLeaf: boolean): void {
    this.resultStack.push([]);
  }

  handleXYZ(x: number, y: number, z: number): void {
    this.resultStack[this.resultStack.length - 1].push(this.xyzFunction(x, y, z));
  }

  endChain(_chainData: MultiLineStringDataVariant, _isLeaf: boolean): void {
    const chain = this.resultStack.pop();
    if (chain) this.resultStack[this.resultStack.length - 1].push(chain);
  }

  /** What was collected: for data in one array, an array of the same nesting. */
  claimResult(): DeepArray<T> {
    const [result] = this.resultStack;
    return result.length === 1 ? result[0] : result;
  }
}
