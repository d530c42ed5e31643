/*
 * Checks that integers survive being written as decimals and read back, and that text with ids
 * beyond the safe range yields no numbers but keeps each id when compressed.
 */
import { expect, test } from "vitest";
import { CompressedId64Set } from "#core/ids/CompressedId64Set.ts";
import { compressDecimals } from "#core/ids/compressDecimals.ts";
import { readIntegers } from "#core/ids/readIntegers.ts";
import { writeIntegers } from "./writeIntegers.ts";

test.each([
  ["none", []],
  ["short and long ones", [0, 7, 10, 99, 100, 999, 1000, 1007, 65_000, 999_999, 1_000_000, 1_000_001, 12_345_678]],
  ["ids of a briefcase", [2 ** 41 + 1, 2 ** 41 + 2, 2 ** 41 + 900_000, 2 ** 42, Number.MAX_SAFE_INTEGER]],
  ["those that go back", [5_000_000, 3, 5_000_001, 0]],
])("writes %s, and reads them again", (_, numbers) => {
  const text = writeIntegers(numbers);
  expect(text).toBe(numbers.join());
  expect(readIntegers(text)).toEqual(Float64Array.from(numbers));
});

test("ids that no number can hold stay whole", () => {
  // 9007199254740993 is 2^53 + 1, which a double would round. -5 becomes its unsigned 64 bits,
  // 0xfffffffffffffffb, and so sorts last.
  const ids = ["0x1", "0x20000000000001", "0xfffffffffffffffb"];
  const text = "9007199254740993,1,-5";
  expect(readIntegers(text)).toBeUndefined();
  expect([...CompressedId64Set.iterable(compressDecimals(text))]).toEqual(ids);
});
