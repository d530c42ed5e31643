/** How the items of a list are counted. Stored in texts. */
export const ListMarkerEnumerator = { Number: "1", Letter: "A", RomanNumeral: "I" } as const;
export type ListMarkerEnumerator = (typeof ListMarkerEnumerator)[keyof typeof ListMarkerEnumerator];

/** What stands before each item of a list. */
export interface ListMarker {
  /** A `ListMarkerEnumerator`, or the marker itself, such as "•". Numbers when absent. */
  readonly enumerator?: string;
  readonly case?: "upper" | "lower";
  readonly terminator?: "period" | "parenthesis";
}

/** @param number of the item, from 1 */
export function getMarkerText({ enumerator, case: letterCase, terminator }: ListMarker, number: number): string {
  let text = enumerate(enumerator, number);
  if (letterCase) text = letterCase === "upper" ? text.toUpperCase() : text.toLowerCase();
  if (terminator === "period") return `${text}.`;
  return terminator === "parenthesis" ? `${text})` : text;
}

function enumerate(enumerator: string = ListMarkerEnumerator.Number, number: number): string {
  switch (enumerator) {
    case ListMarkerEnumerator.Number:
      return String(number);
    case ListMarkerEnumerator.Letter:
      return integerToAlpha(number);
    case ListMarkerEnumerator.RomanNumeral:
      return integerToRoman(number);
    default:
      return enumerator;
  }
}

/** A to Z, then AA, AB and so on. Empty below 1. */
export function integerToAlpha(number: number): string {
  let text = "";
  for (let rest = Math.trunc(number); rest > 0; rest = Math.floor((rest - 1) / 26))
    text = String.fromCharCode(65 + ((rest - 1) % 26)) + text;
  return text;
}

const romanSymbols = [
  [1000, "M"],
  [900, "CM"],
  [500, "D"],
  [400, "CD"],
  [100, "C"],
  [90, "XC"],
  [50, "L"],
  [40, "XL"],
  [10, "X"],
  [9, "IX"],
  [5, "V"],
  [4, "IV"],
  [1, "I"],
] as const;

/** In capitals. Empty below 1. */
export function integerToRoman(number: number): string {
  let text = "";
  let rest = number;
  for (const [value, symbol] of romanSymbols) for (; rest >= value; rest -= value) text += symbol;
  return text;
}
