/*
 * Checks `matchesWords` by the pieces of text that its ranges cut out, so that a wrong `start` or
 * `end` shows as wrong letters. An expected `undefined` means no match, `[]` a match that covers
 * nothing.
 */
import { expect, test } from "vitest";
import { matchesWords } from "./matchesWords.ts";

test.each([
  ["ab", "Add Block", false, ["A", "B"]],
  ["ADD b", "Add Block", false, ["Add B"]],
  ["lock", "Add Block", false, undefined],
  ["vf", "View.Fit", false, ["V", "F"]],
  ["vf", "View.Fit", true, undefined],
  ["fit", "View.Fit", true, ["Fit"]],
  ["aab", "a a ab", false, ["a", "ab"]],
  ["", "Add Block", false, []],
  ["", "", false, undefined],
  // Each beginning is tried once: trying all of them together would take for ever.
  [`${"a".repeat(40)}b`, "a ".repeat(60), false, undefined],
])("'%s' in '%s', contiguous %s", (word, target, contiguous, expected) => {
  const ranges = matchesWords(word, target, contiguous);
  expect(ranges?.map(({ start, end }) => target.slice(start, end))).toEqual(expected);
});
