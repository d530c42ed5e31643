/*
 * Checks the cache against a model: a plain array of pairs, oldest first, goes through the same
 * changes, and the contents, size and both ends must agree after each step. Shorter tests then
 * cover emptying, a limit of 0, replacing the contents and removal during a visit.
 */
import { expect, test } from "vitest";
import { compareSimpleArrays } from "./compare.ts";
import { LRUDictionary, LRUMap } from "./LRUCache.ts";

test("holds what a plain list of the last used would", () => {
  const cache = new LRUMap<number, number>(5);
  let expected: [number, number][] = [];
  for (let i = 0; i < 2000; i++) {
    // Squares modulo 11 give only the six keys 0, 1, 3, 4, 5 and 9, one more than the limit of 5,
    // so both hits and evictions occur.
    const key = (i * i) % 11;
    const present = expected.find((pair) => pair[0] === key);
    const others = expected.filter((pair) => pair !== present);
    if (i % 7 === 0) {
      expect(cache.delete(key)).toBe(present?.[1]);
      expected = others;
    } else if (i % 3 === 0) {
      expect(cache.get(key)).toBe(present?.[1]);
      if (present) expected = [...others, present];
    } else {
      cache.set(key, i);
      expected = [...others, [key, i] satisfies [number, number]].slice(-5);
    }
    expect([...cache]).toEqual(expected);
    expect([cache.size, cache.oldest?.key, cache.newest?.key]).toEqual([
      expected.length,
      expected[0]?.[0],
      expected.at(-1)?.[0],
    ]);
  }
});

test("empties by shift, and keeps nothing with a limit of 0", () => {
  const cache = new LRUMap<string, number>(2);
  cache.set("a", 1);
  expect([cache.shift(), cache.shift(), cache.oldest, cache.newest]).toEqual([
    ["a", 1],
    undefined,
    undefined,
    undefined,
  ]);
  const none = new LRUMap<string, number>(0).set("a", 1);
  expect([none.size, none.get("a"), none.newest]).toEqual([0, undefined, undefined]);
});

test("assign replaces everything, and stops at the limit", () => {
  const cache = new LRUDictionary<number[], string>(2, compareSimpleArrays);
  cache.set([9], "old");
  // The second [1] is another array but compares equal, so it updates that entry and makes it the
  // newest instead of overflowing.
  cache.assign([
    [[1], "a"],
    [[2], "b"],
    [[1], "c"],
  ]);
  expect([...cache]).toEqual([
    [[2], "b"],
    [[1], "c"],
  ]);
  expect(() =>
    cache.assign([
      [[1], "a"],
      [[2], "b"],
      [[3], "c"],
    ]),
  ).toThrow("overflow");
  expect([...cache]).toEqual([
    [[1], "a"],
    [[2], "b"],
  ]);
});

test("entries may be removed while they are visited", () => {
  const cache = new LRUMap<number, number>(9);
  for (let i = 0; i < 6; i++) cache.set(i, i);
  // Deleting an entry clears its links, so the walk must have taken the next one beforehand;
  // otherwise it would end after key 0.
  cache.forEach((value, key, self) => {
    if (value % 2 === 0) self.delete(key);
  });
  expect([...cache]).toEqual([
    [1, 1],
    [3, 3],
    [5, 5],
  ]);
});
