/** Where to evaluate a function between 0 and 1, and how much each value counts. The weights sum up to 1. */
export interface GaussRule {
  readonly x: Float64Array;
  readonly w: Float64Array;
}

/** The Gauss-Legendre rules of one to five points: exact for polynomials up to degree 2 n - 1. */
export const gaussRules: readonly GaussRule[] = [
  createRule([0], [2]),
  createRule([1 / Math.sqrt(3)], [1]),
  createRule([0, Math.sqrt(3 / 5)], [8 / 9, 5 / 9]),
  createRule(
    [Math.sqrt((3 - 2 * Math.sqrt(6 / 5)) / 7), Math.sqrt((3 + 2 * Math.sqrt(6 / 5)) / 7)],
    [(18 + Math.sqrt(30)) / 36, (18 - Math.sqrt(30)) / 36],
  ),
  createRule(
    [0, Math.sqrt(5 - 2 * Math.sqrt(10 / 7)) / 3, Math.sqrt(5 + 2 * Math.sqrt(10 / 7)) / 3],
    [128 / 225, (322 + 13 * Math.sqrt(70)) / 900, (322 - 13 * Math.sqrt(70)) / 900],
  ),
];

/** Moves a symmetric rule from -1..1, given by its points from 0 on, to 0..1. */
function createRule(points: readonly number[], weights: readonly number[]): GaussRule {
  const left = points.map((point, i) => ({ x: (1 - point) / 2, w: weights[i] / 2 })).reverse();
  const right = points.flatMap((point, i) => (point === 0 ? [] : { x: (1 + point) / 2, w: weights[i] / 2 }));
  const all = [...left, ...right];
  return { x: Float64Array.from(all, ({ x }) => x), w: Float64Array.from(all, ({ w }) => w) };
}

/**
 * Places a rule on an interval of any direction, whose length may be negative.
 * @returns the number of points
 */
export function mapWeights(
  xA: number,
  h: number,
  xRef: ArrayLike<number>,
  wRef: ArrayLike<number>,
  xMapped: number[] | Float64Array,
  wMapped: number[] | Float64Array,
): number {
  for (let i = 0; i < xRef.length; i++) {
    xMapped[i] = xA + h * xRef[i];
    wMapped[i] = h * wRef[i];
  }
  return xRef.length;
}
