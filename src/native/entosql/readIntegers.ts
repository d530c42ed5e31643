const comma = 44;
const zero = 48;

/**
 * Reads integers from 0 on that stand in decimal digits with "," between them, as `group_concat` gives ids. `undefined` when
 * there are others, or one that is no safe integer.
 */
export function readIntegers(text: string, count: number): Float64Array<ArrayBuffer> | undefined {
  const numbers = new Float64Array(count);
  let length = 0;
  let value = 0;
  for (let i = 0; i < text.length; i++) {
    const sign = text.charCodeAt(i);
    if (sign === comma) {
      numbers[length++] = value;
      value = 0;
    } else if (sign < zero) return undefined;
    else {
      value = value * 10 + (sign - zero);
      if (value > Number.MAX_SAFE_INTEGER) return undefined;
    }
  }
  if (count > 0) numbers[length] = value;
  return numbers;
}
