/*
 * Runs parseExpression over a table of sums, products and malformed texts. The stub reader knows
 * three lengths and plain numbers, so the cases test splitting and precedence.
 */
import { expect, test } from "vitest";
import { parseExpression } from "./parseExpression.ts";

const lengths = new Map([
  [`5'-6"`, 5.5],
  [`6"`, 0.5],
  ["10'", 10],
]);

function parse(text: string): number | undefined {
  // Number("") is 0, so an empty operand is made NaN by hand.
  const value = lengths.get(text) ?? (text === "" ? Number.NaN : Number(text));
  return Number.isNaN(value) ? undefined : value;
}

test.each([
  ["5", undefined],
  ["-5", undefined],
  [`5'-6 1/2"`, undefined],
  ["1 + 2 * 3 - 4 / 2", 5],
  ["-1 - -2", 1],
  [`5'-6" + 6"`, 6],
  ["10' / 4", 2.5],
  ["2 * ", undefined],
  ["1 / 0", undefined],
  ["1 + one", undefined],
])("%s is %s", (text, expected) => {
  const value = parseExpression(text, parse);
  if (expected === undefined) expect(value).toBeUndefined();
  else expect(value).toBeCloseTo(expected, 9);
});
