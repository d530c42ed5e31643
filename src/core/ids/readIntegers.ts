/** Codes of characters. */
const comma = 44;
const zero = 48;

/**
 * Reads integers from 0 on that stand in decimal digits with "," between them. `undefined` when there are others, or one that
 * is no safe integer.
 */
export function readIntegers(text: string): Float64Array<ArrayBuffer> | undefined {
  let numbers = new Float64Array(Math.ceil(text.length / 8) + 1);
  let length = 0;
  let value = 0;
  for (let i = 0; i < text.length; i++) {
    const sign = text.charCodeAt(i);
    if (sign === comma) {
      if (length + 1 === numbers.length) numbers = enlarged(numbers);
      numbers[length++] = value;
      value = 0;
    } else if (sign < zero) return undefined;
    else {
      value = value * 10 + (sign - zero);
      if (value > Number.MAX_SAFE_INTEGER) return undefined;
    }
  }
  if (text !== "") numbers[length++] = value;
  return numbers.subarray(0, length);
}

function enlarged(numbers: Float64Array<ArrayBuffer>): Float64Array<ArrayBuffer> {
  const larger = new Float64Array(numbers.length * 2);
  larger.set(numbers);
  return larger;
}
