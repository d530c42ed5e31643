/** A repeatable stream of random numbers: the same seed always gives the same numbers. */
export interface SeededRandom {
  /** A number from 0 up to but not including 1. */
  next(): number;
  /** A number from `low` up to but not including `high`. */
  between(low: number, high: number): number;
  /** A whole number from `low` to `high`, both included. */
  integer(low: number, high: number): number;
  /** A number of either sign, its size spread evenly over the powers of ten between the two sizes. */
  signed(smallest?: number, largest?: number): number;
}

/** Random input for tests and benchmarks, with 32 bits of state (mulberry32). */
export function seededRandom(seed: number): SeededRandom {
  let state = seed | 0;
  const next = () => {
    state = (state + 0x6d2b79f5) | 0;
    let bits = Math.imul(state ^ (state >>> 15), state | 1);
    bits = (bits + Math.imul(bits ^ (bits >>> 7), bits | 61)) ^ bits;
    return ((bits ^ (bits >>> 14)) >>> 0) / 2 ** 32;
  };
  return {
    next,
    between: (low, high) => low + (high - low) * next(),
    integer: (low, high) => low + Math.floor((high - low + 1) * next()),
    signed: (smallest = 1e-6, largest = 1e8) => {
      const size = smallest * (largest / smallest) ** next();
      return next() < 0.5 ? -size : size;
    },
  };
}
