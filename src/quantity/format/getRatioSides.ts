import { RatioType } from "./RatioType.ts";

/** Below this a ratio counts as zero: no surveyor sets out 1 in a million million. */
const smallestRatio = 1e-12;

/** The two sides that a ratio is written with. The value is not negative; whole numbers are as exact as the tolerance. */
export function getRatioSides(
  value: number,
  type: RatioType,
  tolerance: number,
): readonly [numerator: number, denominator: number] {
  if (value < smallestRatio) return [0, 1];
  switch (type) {
    case RatioType.OneToN:
      return [1, 1 / value];
    case RatioType.NToOne:
      return [value, 1];
    case RatioType.SmallerIsOne:
      return value < 1 ? [1, 1 / value] : [value, 1];
    case RatioType.WholeNumbers:
      return getWholeNumberRatio(value, tolerance);
  }
}

/** The first convergent of the value's continued fraction that lies within the tolerance. */
function getWholeNumberRatio(value: number, tolerance: number): readonly [numerator: number, denominator: number] {
  let [numerator, denominator] = [Math.floor(value), 1];
  let [lastNumerator, lastDenominator] = [1, 0];
  let rest = value - numerator;
  while (numerator === 0 || Math.abs(numerator / denominator - value) > tolerance) {
    const term = Math.floor(1 / rest);
    rest = 1 / rest - term;
    [numerator, lastNumerator] = [term * numerator + lastNumerator, numerator];
    [denominator, lastDenominator] = [term * denominator + lastDenominator, denominator];
  }
  return [numerator, denominator];
}
