/*
 * Compares packed ids with plain arrays and sets: texts are written, read back and matched, and
 * damaged ones must throw. Equal sets give equal texts whichever function writes them, so a text
 * also serves as the expected value for the mutable set. The last test leaves texts aside and
 * merges sorted sequences.
 */
import { describe, expect, test } from "vitest";
import { CompressedId64Set } from "./CompressedId64Set.ts";
import { Id64 } from "./Id64.ts";
import { MutableCompressedId64Set } from "./MutableCompressedId64Set.ts";
import { OrderedId64Iterable } from "./OrderedId64Iterable.ts";

const { compressIds, iterable, decompressSet, sortAndCompress } = CompressedId64Set;

describe("CompressedId64Set", () => {
  test("gives back every id, however far apart they are", () => {
    // These lie at the edges where the code changes course: 31 and 32 take one and two base-32
    // digits, 0xfff and 0x1000 stay within or pass the last three hexadecimal digits, and 2 ** 32
    // reaches the upper word.
    const distances = [1n, 2n, 31n, 32n, 0xfffn, 0x1000n, 0xffffffn, 0xffffffffn, 2n ** 32n, 2n ** 45n + 3n, 2n ** 60n];
    const ids = ["0x1"];
    let value = 1n;
    for (const distance of distances) {
      for (let i = 0; i < 300 && value + distance < 2n ** 64n; i++) {
        // Steps of 7 at 50, 150 and 250 break up the long runs. The last distance fits only 15
        // times below 2 ** 64, so 3016 ids are made.
        value += i % 100 === 50 ? 7n : distance;
        ids.push(`0x${value.toString(16)}`);
      }
    }
    const valid = [...new Set(ids.filter(Id64.isValidId64))];
    expect(valid.length).toBeGreaterThan(2900);

    const text = compressIds(ids);
    expect([...iterable(text)]).toEqual(valid);
    expect(CompressedId64Set.count(text)).toBe(valid.length);
    expect(decompressSet(text)).toEqual(new Set(valid));
    expect(sortAndCompress(new Set([...ids].reverse()))).toBe(text);
  });

  // In the long id, 0xfff001 gives the digits 1, 0, 28, 31 and 15, written "10sxf"; three zeros
  // follow, and bit 40 is the ninth and last digit, "B".
  test.each([
    ["runs", ["0x1", "0x2", "0x3", "0x7"], "B.DE"],
    ["repeats", ["0x1", "0x1", "0x2"], "B.C"],
    ["what is no id", ["0", "", "0x05", "1x5", "0xG", "0x5", "0x10000000000", "0x50000000000000000"], "F"],
    ["an empty text after a long id", ["0x10000fff001", ""], "10sxf000B"],
    ["nothing", [], ""],
    ["a text", "B.DE", "B.DE"],
  ])("compresses %s", (_, ids, expected) => {
    expect(compressIds(ids)).toBe(expected);
  });

  test("sorts thousands of ids from several briefcases", () => {
    const ids = Array.from({ length: 9001 }, (_, i) => {
      // 9001 is prime, so each place comes once, out of order. Local ids 2 ** 27 apart repeat
      // their lower word every 32 steps, so a sort by one word alone would fail.
      const place = (i * 7919) % 9001;
      return Id64.fromLocalAndBriefcaseIds(1 + (place % 3001) * 2 ** 27, Math.floor(place / 3001) * 0x7ffff);
    });
    expect([...iterable(sortAndCompress(ids))]).toEqual(OrderedId64Iterable.sortArray(ids));
  });

  test("gives numbers, as long as these can hold the ids", () => {
    const text = compressIds(["0x1", "0x2", "0x1f", "0x10000000001"]);
    expect(CompressedId64Set.toNumbers(text)).toEqual(Float64Array.of(1, 2, 31, 2 ** 40 + 1));
    expect(CompressedId64Set.toNumbers(compressIds(["0x1", "0x20000000000001"]))).toBeUndefined();
  });

  test("refuses ids out of order", () => {
    expect(() => compressIds(["0x2", "0x1"])).toThrow(
      "CompressedId64Set.compressArray requires a sorted array as input",
    );
  });

  // In turn: no last digit, no count, a sign for a count, distance 0, count 0, an unknown sign,
  // and a 13th digit of 16 where 64 bits leave room for 15. The last text reaches 2 ** 64 - 1 and
  // then steps 1 beyond it.
  test.each(["0x1a", "B.", "B..", "A", "B.A", "é", "xxxxxxxxxxxxQ", "xxxxxxxxxxxxPB"])(
    "%j is no set of ids",
    (text) => {
      expect(() => decompressSet(text)).toThrow("Damaged set of ids");
    },
  );

  test("the invalid id means no ids", () => {
    expect([...iterable("0")]).toEqual([]);
  });
});

test("a mutable set keeps its ids when a reset fails", () => {
  const set = new MutableCompressedId64Set(compressIds(["0x1", "0x2"]));
  set.add(["0x20", "0x3"]);
  set.delete("0x1");
  expect([...set]).toEqual(["0x2", "0x3", "0x20"]);
  // The text is replaced only once the new ids are compressed, so a throw leaves the old one in
  // place.
  expect(() => set.reset(["0x2", "0x1"])).toThrow();
  expect(set.ids).toBe(compressIds(["0x2", "0x3", "0x20"]));
  set.add("0x4");
  set.reset();
  expect(set.ids).toBe("");
});

test("ordered sequences merge like sets", () => {
  // Plain text order would put "0x10" before "0xa"; comparing lengths first prevents that. Repeats
  // survive sorting and drop out only in the merge.
  const a = OrderedId64Iterable.sortArray(["0x10", "0xa", "0x1", "0x1", "0x10000000001"]);
  const b = ["0x1", "0xb", "0x10", "0x10"];
  expect(a).toEqual(["0x1", "0x1", "0xa", "0x10", "0x10000000001"]);
  expect(OrderedId64Iterable.union(a, b)).toEqual(["0x1", "0xa", "0xb", "0x10", "0x10000000001"]);
  expect(OrderedId64Iterable.intersection(a, b)).toEqual(["0x1", "0x10"]);
  expect(OrderedId64Iterable.difference(a, b)).toEqual(["0xa", "0x10000000001"]);
  expect(OrderedId64Iterable.areEqualSets(a, new Set(a))).toBe(true);
  expect(OrderedId64Iterable.areEqualSets(a, b)).toBe(false);
});
