import { RatioType } from "./RatioType.ts";

/** Below this a ratio counts as zero: no surveyor sets out 1 in a million million. */
const smallestRatio = 1e-12;

/** How far, in parts of the ratio, two whole numbers may be off: 0.3333 is 1:3. */
const wholeNumberTolerance = 1.5e-4;

/** The two sides that a ratio is written with. The value is not negative. */
export function getRatioSides(value: number, type: RatioType): readonly [numerator: number, denominator: number] {
  if (value < smallestRatio) return [0, 1];
  switch (type) {
    case RatioType.OneToN:
      return [1, 1 / value];
    case RatioType.NToOne:
      return [value, 1];
    case RatioType.SmallerIsOne:
      return value < 1 ? [1, 1 / value] : [value, 1];
    case RatioType.WholeNumbers:
      return getWholeNumberRatio(value);
  }
}

/** The first convergent of the value's continued fraction, by the nearest whole numbers, that is exact enough. */
function getWholeNumberRatio(value: number): readonly [numerator: number, denominator: number] {
  let [numerator, denominator] = [Math.round(value), 1];
  let [lastNumerator, lastDenominator] = [1, 0];
  let rest = value - numerator;
  while (Math.abs(numerator / denominator - value) > value * wholeNumberTolerance) {
    const term = Math.round(1 / rest);
    rest = 1 / rest - term;
    [numerator, lastNumerator] = [term * numerator + lastNumerator, numerator];
    [denominator, lastDenominator] = [term * denominator + lastDenominator, denominator];
  }
  return [Math.abs(numerator), Math.abs(denominator)];
}
