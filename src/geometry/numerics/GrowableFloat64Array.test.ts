/*
 * Runs each change on a small array and compares the entries in use afterwards, then checks growth
 * and the last entry separately. The arrays in the table are built once and changed in place, so
 * each case needs its own.
 */
import { describe, expect, test } from "vitest";
import { GrowableFloat64Array } from "./GrowableFloat64Array.ts";

function filled(...values: number[]): GrowableFloat64Array {
  // Asks for no room at first, so that filling goes through the growth in `push`.
  const array = new GrowableFloat64Array(0);
  for (const value of values) array.push(value);
  return array;
}

describe("GrowableFloat64Array", () => {
  // With a tolerance of 1, the case that compares with the last one kept drops 1, keeps 1.5
  // because it is 1.5 away from 0, and drops 2.5, which is exactly 1 away from 1.5.
  test.each<[string, GrowableFloat64Array, (array: GrowableFloat64Array) => void, number[]]>([
    ["appends some of its own", filled(5, 6, 7), (a) => a.pushBlockCopy(1, 2), [5, 6, 7, 6, 7]],
    ["appends nothing that isn't there", filled(5, 6, 7), (a) => a.pushBlockCopy(2, 2), [5, 6, 7]],
    ["gets longer", filled(1, 2), (a) => a.resize(4, 9), [1, 2, 9, 9]],
    ["gets shorter", filled(1, 2), (a) => a.resize(1), [1]],
    ["ignores a negative length", filled(1, 2), (a) => a.resize(-1), [1, 2]],
    ["sorts as numbers", filled(10, 9, -2), (a) => a.sort(), [-2, 9, 10]],
    ["sorts as told", filled(2, 10, 9), (a) => a.sort((x, y) => y - x), [10, 9, 2]],
    ["keeps an interval", filled(1, 2, 5, 6, 3), (a) => a.restrictToInterval(2, 5), [2, 5, 3]],
    ["drops neighbours that repeat", filled(1, 1, 2, 2, 3, 1), (a) => a.compressAdjacentDuplicates(), [1, 2, 3, 1]],
    ["compares with the last one kept", filled(0, 1, 1.5, 2.5), (a) => a.compressAdjacentDuplicates(1), [0, 1.5]],
    ["reverses", filled(1, 2, 3), (a) => a.reverseInPlace(), [3, 2, 1]],
    ["overwrites only what is in use", filled(1, 2), (a) => [0, 2].forEach((i) => void a.reassign(i, 7)), [7, 2]],
  ])("%s", (_, array, change, expected) => {
    // What lies behind the entries in use must never show up.
    array.push(0);
    // Shortening leaves the 0 in the buffer, just behind the entries.
    array.resize(array.length - 1);
    change(array);
    expect(Array.from({ length: array.length }, (_, i) => array.atUncheckedIndex(i))).toEqual(expected);
  });

  test("grows by half as much again, or exactly as told", () => {
    const array = new GrowableFloat64Array(4);
    // 5 * 1.5 = 7.5 is cut to 7, so the next request, for 8, has to reallocate again.
    array.ensureCapacity(5);
    expect(array.capacity()).toBe(7);
    array.ensureCapacity(8, false);
    expect(array.capacity()).toBe(8);
  });

  test("has no last entry that equals anything when it is empty", () => {
    expect(new GrowableFloat64Array().back()).toBeNaN();
    expect(filled(1, 2).back()).toBe(2);
  });
});
