import type { HalfEdge } from "./HalfEdge.ts";

/** Tells half-edges with a mask from those without. */
export class HalfEdgeMaskTester {
  private readonly mask: number;
  private readonly targetValue: boolean;

  constructor(mask: number, targetValue: boolean = true) {
    this.mask = mask;
    this.targetValue = targetValue;
  }

  testEdge(edge: HalfEdge): boolean {
    return edge.isMaskSet(this.mask) === this.targetValue;
  }
}
