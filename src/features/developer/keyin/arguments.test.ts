/*
 * Pins down which argument a short name finds, where a number ends and which words switch
 * something.
 */
import { expect, test } from "vitest";
import { parseArgs, parseToggle } from "./arguments.ts";

// Names ignore case and the last value wins; "m" finds "mode" because it was given first.
test.each([
  [["s=1", "S=2"], "s", "2"],
  [["mode=b", "m=h"], "m", "b"],
  [["m=h"], "mode", undefined],
  [["a=b=c", "flag"], "a", undefined],
  [["i="], "i", ""],
])("%j gives %s=%s", (args, name, expected) => {
  expect(parseArgs(args).get(name)).toBe(expected);
});

test("numbers and booleans are what a value begins with", () => {
  // Reading stops at the first character that doesn't fit: "0x10" is 0 as a decimal integer, and
  // the list "1,5,2" gives 1.
  const args = parseArgs(["a=12px", "b=0x10", "c=2.5e1", "d=.5", "e=", "f=1", "g=true", "i=-1,5m", "j=1,5,2"]);
  expect(["a", "b", "e"].map(args.getInteger)).toEqual([12, 0, undefined]);
  expect(["c", "d", "e", "i", "j"].map(args.getFloat)).toEqual([25, 0.5, undefined, -1.5, 1]);
  expect(["f", "g", "h"].map(args.getBoolean)).toEqual([true, undefined, undefined]);
});

test("a toggle says on, off, the other way round, or something else", () => {
  const answers = ["ON", "0", undefined, "Toggle", "maybe"].map(parseToggle);
  expect(answers).toEqual([true, false, undefined, undefined, "maybe"]);
});
