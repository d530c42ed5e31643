import type { HalfEdge } from "./HalfEdge.ts";

/** Tells half-edges with a mask from those without. */
export class HalfEdgeMaskTester {
  private readonly _mask: number;
  private readonly _targetValue: boolean;

  constructor(mask: number, targetValue: boolean = true) {
    this._mask = mask;
    this._targetValue = targetValue;
  }

  testEdge(edge: HalfEdge): boolean {
    return edge.isMaskSet(this._mask) === this._targetValue;
  }
}
