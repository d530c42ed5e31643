/*
 * Compares the speed of `AnalyticRoots` with that of an iterative root finder on the same seeded
 * polynomials. The polynomials are multiplied from random factors before any timing starts. Both
 * sides then append the real roots to one list, which is cleared before each equation. Only time
 * is measured here: the roots of the two sides are not compared.
 */
import { test } from "vitest";
import { GrowableFloat64Array } from "#geometry/numerics/GrowableFloat64Array.ts";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { AnalyticRoots } from "./AnalyticRoots.ts";

const random = seededRandom(1);

/** Multiplies linear factors, and in every third place one that has no real root. */
function randomPolynomial(degree: number): Float64Array {
  // Holds the product so far, lowest power first, so its degree is one less than its length. A
  // quadratic factor needs two free degrees: a cubic that has taken one can only be completed by a
  // linear factor.
  let coffs = [1];
  while (coffs.length <= degree) {
    const h = random.between(-2, 2);
    const isComplex = degree + 1 - coffs.length >= 2 && random.next() < 0.3;
    const factor = isComplex ? [h * h + random.between(0, 4), -2 * h, 1] : [-h, 1];
    const product = new Array<number>(coffs.length + factor.length - 1).fill(0);
    for (const [i, a] of coffs.entries()) for (const [j, b] of factor.entries()) product[i + j] += a * b;
    coffs = product;
  }
  return Float64Array.from(coffs);
}

/**
 * The Durand-Kerner method: all complex roots at once, each moved away from the others. It stops when the last step was
 * so small that the next, which squares it, would not change anything.
 */
class IterativeRoots {
  /**
   * Scratch for real and imaginary parts, which `moveRoots` changes in place: room for degree 8.
   */
  private readonly x = new Float64Array(8);
  private readonly y = new Float64Array(8);

  appendRealRoots(coffs: Float64Array, values: GrowableFloat64Array): void {
    const { x, y } = this;
    const degree = coffs.length - 1;
    const lead = coffs[degree];
    let radius = 0;
    // Gives the scale of the roots: -4 + x² has radius 4 ** (1 / 2) = 2. Start positions and
    // tolerances are proportional to it.
    for (let i = 0; i < degree; i++) radius = Math.max(radius, Math.abs(coffs[i] / lead) ** (1 / (degree - i)));
    for (let i = 0; i < degree; i++) {
      x[i] = radius * Math.cos((2 * Math.PI * i) / degree + 0.4);
      y[i] = radius * Math.sin((2 * Math.PI * i) / degree + 0.4);
    }
    for (let round = 0; round < 100; round++) if (this.moveRoots(coffs, degree) <= 1e-8 * radius) break;
    for (let i = 0; i < degree; i++) if (Math.abs(y[i]) <= 1e-8 * radius) values.push(x[i]);
    values.sort();
  }

  /**
   * Runs one round and returns the largest step in x or y. A moved root is stored at once, so the
   * later ones in the round already see its new place.
   */
  private moveRoots(coffs: Float64Array, degree: number): number {
    const { x, y } = this;
    let largest = 0;
    for (let i = 0; i < degree; i++) {
      const re = x[i];
      const im = y[i];
      let valueX = coffs[degree];
      let valueY = 0;
      for (let k = degree - 1; k >= 0; k--) {
        const next = valueX * re - valueY * im + coffs[k];
        valueY = valueX * im + valueY * re;
        valueX = next;
      }
      // Starting with the leading coefficient saves dividing the polynomial by it first.
      let productX = coffs[degree];
      let productY = 0;
      for (let j = 0; j < degree; j++) {
        if (j === i) continue;
        const dx = re - x[j];
        const dy = im - y[j];
        const next = productX * dx - productY * dy;
        productY = productX * dy + productY * dx;
        productX = next;
      }
      const square = productX * productX + productY * productY;
      const stepX = (valueX * productX + valueY * productY) / square;
      const stepY = (valueY * productX - valueX * productY) / square;
      x[i] = re - stepX;
      y[i] = im - stepY;
      largest = Math.max(largest, Math.abs(stepX), Math.abs(stepY));
    }
    return largest;
  }
}

test.for([
  ["cubic", 3, AnalyticRoots.appendCubicRoots],
  ["quartic", 4, AnalyticRoots.appendQuarticRoots],
] as const)("the roots of 10,000 %s equations", async ([, degree, appendRoots], { bench }) => {
  // Built outside the measured functions, so that both get the same input and its making isn't
  // timed.
  const polynomials = Array.from({ length: 10_000 }, () => randomPolynomial(degree));
  const values = new GrowableFloat64Array();
  await bench("ours", () => {
    for (const coffs of polynomials) {
      values.clear();
      appendRoots(coffs, values);
    }
  }).run();

  const peer = new IterativeRoots();
  await bench("peer: Durand-Kerner", () => {
    for (const coffs of polynomials) {
      values.clear();
      peer.appendRealRoots(coffs, values);
    }
  }).run();
});
