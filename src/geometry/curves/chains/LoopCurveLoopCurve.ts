/*
 * Keeps two pairs of a loop and a curve by reference, without checking that the curve belongs to
 * the loop.
 */
import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import type { Loop } from "./Loop.ts";

/** Two loops with one curve of each. */
export class LoopCurveLoopCurve {
  loopA?: Loop;
  curveA?: CurvePrimitive;
  loopB?: Loop;
  curveB?: CurvePrimitive;

  constructor(loopA?: Loop, curveA?: CurvePrimitive, loopB?: Loop, curveB?: CurvePrimitive) {
    this.setA(loopA, curveA);
    this.setB(loopB, curveB);
  }

  /**
   * Replaces both fields of the pair, so an argument left out clears its field.
   */
  setA(loop?: Loop, curve?: CurvePrimitive): void {
    this.loopA = loop;
    this.curveA = curve;
  }

  setB(loop?: Loop, curve?: CurvePrimitive): void {
    this.loopB = loop;
    this.curveB = curve;
  }
}
