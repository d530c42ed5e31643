/**
 * Where a function with one valley between two places is lowest, by the golden section. It ends as soon as it finds a value
 * below the floor.
 */
export function findLowestBetween(
  evaluate: (x: number) => number,
  start: number,
  end: number,
  floor: number = Number.NEGATIVE_INFINITY,
): number {
  const share = 0.5 * (3 - Math.sqrt(5));
  const precision = 1e-7 * Math.abs(end - start);
  let [a, b] = [start, end];
  let c = a + share * (b - a);
  let d = b - share * (b - a);
  let valueC = evaluate(c);
  let valueD = evaluate(d);
  while (Math.abs(b - a) > precision) {
    if (valueC < floor) return c;
    if (valueD < floor) return d;
    if (valueC <= valueD) {
      [b, d, valueD] = [d, c, valueC];
      c = a + share * (b - a);
      valueC = evaluate(c);
    } else {
      [a, c, valueC] = [c, d, valueD];
      d = b - share * (b - a);
      valueD = evaluate(d);
    }
  }
  return 0.5 * (a + b);
}

/** Where a function is lowest between 0 and 1. It takes samples first, and searches each valley that they show. */
export function findLowest(evaluate: (x: number) => number, numSteps: number): number {
  const samples = Array.from({ length: numSteps + 1 }, (_, i) => evaluate(i / numSteps));
  let lowest = 0;
  let lowestValue = Number.POSITIVE_INFINITY;
  const consider = (x: number, value: number) => {
    if (value >= lowestValue) return;
    lowest = x;
    lowestValue = value;
  };
  for (let i = 0; i <= numSteps; i++) {
    const [before, after] = [Math.max(0, i - 1), Math.min(i + 1, numSteps)];
    if (samples[i] > samples[before] || samples[i] > samples[after]) continue;
    consider(i / numSteps, samples[i]);
    const found = findLowestBetween(evaluate, before / numSteps, after / numSteps);
    consider(found, evaluate(found));
  }
  return lowest;
}
