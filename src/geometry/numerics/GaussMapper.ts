import { type GaussRule, gaussRules, mapWeights } from "./gaussRules.ts";

/** Places one Gauss rule on one interval after the other, for sums that the caller forms. */
export class GaussMapper {
  /** Where to evaluate, and the weights of the values. Each placement overwrites the entries for its points. */
  readonly gaussX = new Float64Array(5);
  readonly gaussW = new Float64Array(5);
  private readonly rule: GaussRule;

  /** @param numGauss the number of points, 1 to 5; any other counts as 5 */
  constructor(numGauss: number) {
    this.rule = gaussRules[numGauss - 1] ?? gaussRules[4];
  }

  /** Places the rule between two numbers and returns the number of points. */
  mapXAndW(xA: number, xB: number): number {
    return mapWeights(xA, xB - xA, this.rule.x, this.rule.w, this.gaussX, this.gaussW);
  }
}
