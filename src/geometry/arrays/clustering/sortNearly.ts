/** The largest whole number up to which a 64-bit float holds them all. */
const wholeNumbers = 2 ** 53;

/**
 * Sorts indices by their numbers, in rising order except for numbers no more than `precision` apart, which may be swapped.
 * `precision` is never larger than `wantedPrecision`. Numbers that aren't finite come last.
 *
 * The built-in sort takes a third of the time without a function that compares. So each index is sorted as part of one
 * whole number, behind the place of its own number among as many equal steps as there is room for.
 */
export function sortNearly(numbers: Float64Array, wantedPrecision: number): { order: Uint32Array; precision: number } {
  const count = numbers.length;
  let low = Infinity;
  let high = -Infinity;
  for (let i = 0; i < count; i++) {
    if (!Number.isFinite(numbers[i])) continue;
    if (numbers[i] < low) low = numbers[i];
    if (numbers[i] > high) high = numbers[i];
  }
  const indexRoom = 2 ** Math.ceil(Math.log2(count + 1));
  const lastStep = wholeNumbers / indexRoom - 1;
  const precision = high > low ? (high - low) / (lastStep - 1) : 0;
  // One number that is far off would make the steps so large that whole clouds of points lie in one.
  if (precision > wantedPrecision) return { order: sortExactly(numbers), precision: 0 };
  const stepsAndIndices = new Float64Array(count);
  for (let i = 0; i < count; i++) {
    const step = precision > 0 ? Math.floor((numbers[i] - low) / precision) : 0;
    stepsAndIndices[i] = (Number.isFinite(numbers[i]) ? step : lastStep) * indexRoom + i;
  }
  stepsAndIndices.sort();
  const order = new Uint32Array(count);
  for (let i = 0; i < count; i++) order[i] = stepsAndIndices[i] % indexRoom;
  return { order, precision };
}

function sortExactly(numbers: Float64Array): Uint32Array {
  const keys = numbers.map((number) => (Number.isFinite(number) ? number : Infinity));
  // The difference of two infinite keys is no number.
  return Uint32Array.from(keys.keys()).sort((a, b) => keys[a] - keys[b] || 0);
}
