/** Below this many numbers the built-in sort is faster than filling the counts. */
const radixMinimum = 4000;
/** Words are sorted by this many bits at a time, which takes three passes for each. */
const digitBits = 11;
const digitCount = 1 << digitBits;

/** Sorts 64-bit numbers that stand as pairs of words, the low one first. May use the array and return another. */
export function sortWordPairs(words: Uint32Array<ArrayBuffer>): Uint32Array<ArrayBuffer> {
  if (words.length < radixMinimum * 2) {
    // The low word comes first in the machine's own numbers too, wherever this runs.
    new BigUint64Array(words.buffer, words.byteOffset, words.length / 2).sort();
    return words;
  }
  let from = words;
  let to = new Uint32Array(words.length);
  const starts = new Uint32Array(digitCount);
  for (let word = 0; word < 2; word++) {
    for (let shift = 0; shift < 32; shift += digitBits) {
      if (!countDigits(from, word, shift, starts)) continue;
      moveByDigit(from, to, word, shift, starts);
      [from, to] = [to, from];
    }
  }
  return from;
}

/** Finds where the numbers of each digit begin once they are in its order; false when they all share one. */
function countDigits(words: Uint32Array, word: number, shift: number, starts: Uint32Array): boolean {
  starts.fill(0);
  for (let i = word; i < words.length; i += 2) starts[(words[i] >>> shift) & (digitCount - 1)]++;
  let start = 0;
  for (let digit = 0; digit < digitCount; digit++) {
    const count = starts[digit];
    if (count * 2 === words.length) return false;
    starts[digit] = start;
    start += count;
  }
  return true;
}

function moveByDigit(from: Uint32Array, to: Uint32Array, word: number, shift: number, starts: Uint32Array): void {
  for (let i = 0; i < from.length; i += 2) {
    const place = starts[(from[i + word] >>> shift) & (digitCount - 1)]++ * 2;
    to[place] = from[i];
    to[place + 1] = from[i + 1];
  }
}
