const comma = 44;
/** Three digits of each number up to 999. */
const digits = Uint8Array.from(
  Array.from({ length: 1000 }, (_, value) => [...String(value).padStart(3, "0")]).flat(),
  (digit) => digit.charCodeAt(0),
);
/** The length of one integer: up to 16 digits, and the sign behind it. */
const longest = 17;

/**
 * Writes safe integers from 0 on in decimal digits, with "," between them. Neighbours mostly share all but their last six
 * digits, so this takes a fraction of the time of `JSON.stringify`.
 */
export function writeIntegers(numbers: ArrayLike<number>): string {
  const text = Buffer.allocUnsafe(numbers.length * longest);
  let length = 0;
  let lastHead = 0;
  let headStart = 0;
  let headEnd = 0;
  for (let i = 0; i < numbers.length; i++) {
    const head = Math.floor(numbers[i] / 1_000_000);
    const tail = numbers[i] - head * 1_000_000;
    const high = Math.floor(tail / 1000);
    if (head !== lastHead) {
      lastHead = head;
      headStart = length;
      if (head !== 0) length += text.write(String(head), length, "latin1");
      headEnd = length;
    } else for (let from = headStart; from < headEnd; from++) text[length++] = text[from];
    if (head !== 0 || high !== 0) length = writeThousand(text, length, high, head !== 0);
    length = writeThousand(text, length, tail - high * 1000, head !== 0 || high !== 0);
    text[length++] = comma;
  }
  return text.toString("latin1", 0, Math.max(0, length - 1));
}

function writeThousand(text: Uint8Array, start: number, value: number, isPadded: boolean): number {
  let length = start;
  const end = value * 3 + 3;
  for (let from = isPadded || value > 99 ? end - 3 : value > 9 ? end - 2 : end - 1; from < end; from++)
    text[length++] = digits[from];
  return length;
}
