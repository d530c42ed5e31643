/*
 * Exercises the comparisons and the collections that take them, mostly with small literal cases
 * whose results can be worked out by hand. Where an order isn't promised, as among equivalent
 * values or within a partition, the checks sort a copy first or look only at the property that
 * matters.
 */
import { describe, expect, test } from "vitest";
import { compareNumbers, compareSimpleArrays, compareSimpleTypes, compareStringsOrUndefined } from "./compare.ts";
import { Dictionary } from "./Dictionary.ts";
import { IndexMap } from "./IndexMap.ts";
import { OrderedSet } from "./OrderedSet.ts";
import { partitionArray } from "./partitionArray.ts";
import { DuplicatePolicy, lowerBoundOfEquivalent, SortedArray } from "./SortedArray.ts";

describe("comparisons", () => {
  test.each([
    [compareSimpleTypes(1, "1"), -1],
    [compareSimpleTypes(2, 10), -1],
    [compareSimpleTypes(true, 0), -1],
    [compareSimpleTypes({}, []), 0],
    [compareSimpleArrays([1, 2], [1, 2, 0]), -1],
    [compareSimpleArrays([1, "b"], [1, "a"]), 1],
    [compareSimpleArrays(undefined, []), -1],
    [compareSimpleArrays(undefined, undefined), 0],
    [compareStringsOrUndefined(undefined, ""), -1],
    [compareStringsOrUndefined("a", undefined), 1],
  ])("case %$", (actual, expected) => {
    // Only the sign of a comparison carries meaning: lists of different lengths return the
    // difference of those lengths, which may be more than 1.
    expect(Math.sign(actual)).toBe(expected);
  });
});

describe("SortedArray", () => {
  const added = [
    { x: 2, name: "first" },
    { x: 1, name: "one" },
    { x: 2, name: "second" },
    { x: 2, name: "third" },
  ];

  test.each([
    ["retains by default", undefined, ["one", "first"]],
    ["replaces", DuplicatePolicy.Replace, ["one", "third"]],
    ["allows", true, ["one", "first", "second", "third"]],
  ])("%s", (_, policy, expected) => {
    const array = new SortedArray<{ x: number; name: string }>((a, b) => a.x - b.x, policy);
    for (const value of added) array.insert(value);
    // The `x` values must come out in order, but the names are sorted before comparing: under
    // `Allow` the three elements with `x` 2 may stand in any order.
    expect([...array].map(({ x }) => x)).toEqual(expected.map((name) => (name === "one" ? 1 : 2)));
    expect([...array].map(({ name }) => name).sort()).toEqual([...expected].sort());
  });

  test("finds every value, and the place of those between", () => {
    const array = new SortedArray(compareNumbers);
    // 17 and 40 share no factor, so the remainder takes each value from 0 to 39 once, out of
    // order: 0, 17, 34, 11 and so on. Doubled, they leave a gap at each odd number.
    for (let i = 0; i < 40; i++) array.insert(((i * 17) % 40) * 2);
    for (let value = -1; value < 81; value++) {
      const isThere = value % 2 === 0 && value >= 0 && value < 80;
      // 5 would go before 6, at index 3, and 80 at index 40, the end. For -1 `Math.ceil` gives -0,
      // which `toEqual` tells apart from 0; `Math.max` turns it into 0.
      expect(array.lowerBound(value)).toEqual({ index: Math.max(0, Math.ceil(value / 2)), equal: isThere });
      expect(array.indexOf(value)).toBe(isThere ? value / 2 : -1);
      expect(array.findEqual(value)).toBe(isThere ? value : undefined);
    }
    expect([array.remove(4), array.remove(4), array.length]).toEqual([2, -1, 39]);
    expect([array.extractArray().length, array.length]).toEqual([39, 0]);
    // The criterion would call anything equal, but an empty list never gets to ask it.
    expect(lowerBoundOfEquivalent([], () => 0)).toEqual({ index: 0, equal: false });
  });
});

test("OrderedSet keeps the value that came first, in order", () => {
  const set = new OrderedSet<number>((a, b) => (Math.abs(a - b) < 0.1 ? 0 : a - b));
  // 3.05 is within 0.1 of 3, so it counts as present and is dropped.
  set.add(3).add(1).add(3.05);
  expect([...set]).toEqual([1, 3]);
  expect([set.has(0.95), set.delete(0.95), set.delete(0.95), set.size]).toEqual([true, true, false, 1]);
});

test("Dictionary holds copies, in the order of its keys", () => {
  const dictionary = new Dictionary<number[], { text: string }>(compareSimpleArrays, undefined, (value) => ({
    ...value,
  }));
  const value = { text: "a" };
  dictionary.set([2], value);
  // Changed after it was stored: [2] must still hold "a", while the insertion under [1] copies the
  // new text.
  value.text = "changed";
  expect(dictionary.findOrInsert([1], value)).toEqual({ value: { text: "changed" }, inserted: true });
  expect(dictionary.findOrInsert([2], value)).toEqual({ value: { text: "a" }, inserted: false });
  expect(dictionary.insert([2], value)).toBe(false);
  expect([...dictionary]).toEqual([
    { key: [1], value: { text: "changed" } },
    { key: [2], value: { text: "a" } },
  ]);
  expect([dictionary.delete([1]), dictionary.get([1]), dictionary.size]).toEqual([{ text: "changed" }, undefined, 1]);
});

test("IndexMap numbers values in the order they come", () => {
  const map = new IndexMap(compareNumbers);
  expect([5, 3, 5, 4, 3].map((value) => map.insert(value))).toEqual([0, 1, 0, 2, 1]);
  expect([map.toArray(), map.indexOf(4), map.indexOf(6)]).toEqual([[5, 3, 4], 2, -1]);
});

test.each([
  [[1, 2, 3, 4], 2],
  [[1, 3], 0],
  [[2, 4], 2],
  [[], 0],
])("partitionArray(%j) puts %i even numbers first", (values, count) => {
  // The partition works in place, so the copy keeps `values` intact for the last check. [1, 2, 3,
  // 4] becomes [4, 2, 3, 1].
  const array = [...values];
  expect(partitionArray(array, (value) => value % 2 === 0)).toBe(count);
  expect(array.map((value) => value % 2 === 0)).toEqual(array.map((_, i) => i < count));
  expect([...array].sort()).toEqual(values);
});
