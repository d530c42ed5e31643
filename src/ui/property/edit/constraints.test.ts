/*
 * Checks the faults that `findFault` names for whole numbers: 5.5 is refused as a fraction, and
 * 99,999,999,999 as out of range, unless a `maximumValue` of 1e12 replaces the 32-bit limit.
 */
import { expect, test } from "vitest";
import { findFault } from "./constraints.ts";

test.each([
  ["a whole number", 5, {}, undefined],
  ["a fraction", 5.5, {}, "notAnInteger"],
  ["the largest one", 2_147_483_647, {}, undefined],
  ["one that doesn't fit into 32 bits", 99_999_999_999, {}, "outOfRange"],
  ["one that is allowed all the same", 99_999_999_999, { maximumValue: 1e12 }, undefined],
])("a field for whole numbers: %s", (_, rawValue, constraints, fault) => {
  const metadata = { type: "number", isInteger: true, constraints } as const;
  expect(findFault(metadata, { rawValue, displayValue: String(rawValue) })?.name).toBe(fault);
});
