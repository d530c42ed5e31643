/*
 * Pins down which texts count as ids, how other input becomes "0", and how ids split into words
 * and join again. The rule behind many cases is that the low 40 bits, the local id, must not be 0,
 * whatever the briefcase id above them. Later tests cover the collections keyed by both words, and
 * GUIDs.
 */
import { describe, expect, test } from "vitest";
import { Guid } from "./Guid.ts";
import { Id64 } from "./Id64.ts";
import { transientBriefcaseId } from "./id64Text.ts";

describe("Id64", () => {
  // "0" is well-formed though it names nothing. "0x10000000000" is refused because its local id is
  // 0, "0xABC" for its capitals, and the last two for having 17 digits.
  test.each([
    ["0", true],
    ["0x1", true],
    ["0x10000000001", true],
    ["0xffffffffffffffff", true],
    ["", false],
    ["1", false],
    ["0x", false],
    ["0x0", false],
    ["0x01", false],
    ["0xABC", false],
    ["0x1g", false],
    ["0x10000000000", false],
    ["0x01234567890abcdef", false],
    ["0x10000000000000000", false],
  ])("isId64(%j) is %s", (text, expected) => {
    expect(Id64.isId64(text)).toBe(expected);
  });

  // Reading is more lenient than isId64: outer spaces, capitals and leading zeros are put right,
  // while a space inside or a value that is no string gives "0".
  test.each([
    ["0X00ABC", "0xabc"],
    [" 0x1a ", "0x1a"],
    ["0x0000000000000001", "0x1"],
    ["0x1FFFFFFFFFFF", "0x1fffffffffff"],
    ["0x10000000000", "0"],
    ["0x12 34", "0"],
    ["0xxyz", "0"],
    ["0x", "0"],
    ["abc", "0"],
    ["0x100000000000000001", "0"],
    [12, "0"],
    [undefined, "0"],
  ])("fromString(%j) is %s", (value, expected) => {
    expect(Id64.fromString(value)).toBe(expected);
  });

  // Fractions are cut off, so 1.9 and 2.9 count as 1 and 2. Numbers beyond 40 or 24 bits give "0"
  // instead of wrapping round to another id.
  test.each([
    [1, 1, "0x10000000001"],
    [0xabc, 0, "0xabc"],
    [2 ** 40 - 1, 0xffffff, "0xffffffffffffffff"],
    [1.9, 2.9, "0x20000000001"],
    [0, 1, "0"],
    [2 ** 40, 0, "0"],
    [1, 2 ** 24, "0"],
    [-1, 0, "0"],
    [Number.NaN, 0, "0"],
  ])("local id %s of briefcase %s is %s", (local, briefcase, expected) => {
    expect(Id64.fromLocalAndBriefcaseIds(local, briefcase)).toBe(expected);
  });

  test("transient ids are those of the highest briefcase id", () => {
    for (const localId of [1, 2 ** 40 - 1]) {
      expect(Id64.isTransientId64(Id64.fromLocalAndBriefcaseIds(localId, transientBriefcaseId))).toBe(true);
      expect(Id64.isTransientId64(Id64.fromLocalAndBriefcaseIds(localId, transientBriefcaseId - 1))).toBe(false);
    }
    // The leading digits are those of a transient id, but "g" is no digit, so the added isId64
    // check decides.
    expect(Id64.isTransientId64("0xffffff000000000g")).toBe(false);
  });

  test("an id and its two words make each other", () => {
    // Both ends of a word, the edge of its low byte and its top bit, which signed 32-bit operators
    // would turn negative. BigInt gives the expected text without such operators.
    const words = [0, 1, 0xff, 0x100, 0x7fffffff, 0x80000000, 0xffffffff];
    for (const lower of words) {
      for (const upper of words) {
        const id = Id64.fromUint32Pair(lower, upper);
        // The low byte of the upper word belongs to the local id: with lower 0, an upper word of
        // 0xff is valid, but 0x100 is briefcase 1 with local id 0.
        const isValid = lower !== 0 || upper % 256 !== 0;
        expect(id).toBe(isValid ? `0x${((BigInt(upper) << 32n) | BigInt(lower)).toString(16)}` : "0");
        expect(Id64.getUint32Pair(id)).toEqual(isValid ? { lower, upper } : { lower: 0, upper: 0 });
        expect(Id64.isId64(id)).toBe(true);
      }
    }
  });

  test("one id, a list and a set are read alike", () => {
    for (const ids of ["0x1", ["0x1"], new Set(["0x1"])]) {
      expect([...Id64.iterable(ids)]).toEqual(["0x1"]);
      expect(Id64.toIdSet(ids)).toEqual(new Set(["0x1"]));
      // "0x" is part of the text "0x1", so a single id must be compared whole, not searched.
      expect([Id64.sizeOf(ids), Id64.has(ids, "0x1"), Id64.has(ids, "0x")]).toEqual([1, true, false]);
    }
  });

  test("sets and maps of words keep ids apart that share one word", () => {
    // Three of these have 1 as their lower word, and three have an upper word that another shares
    // or nearly all bits set, so neither word can serve as the key alone.
    const ids = ["0x1", "0x10000000001", "0x2", "0xffffffff00000001"];
    const set = new Id64.Uint32Set(ids);
    const map = new Id64.Uint32Map<string>();
    for (const id of [...ids, ...ids]) map.setById(id, id);
    expect([set.size, map.size]).toEqual([4, 4]);
    expect(ids.map((id) => map.getById(id))).toEqual(ids);

    // The repeated id and the absent one must not lower the size again: 4 becomes 3.
    set.deleteIds(["0x1", "0x1", "0x3"]);
    expect(set.size).toBe(3);
    expect(ids.map((id) => set.hasPair(Id64.getUint32Pair(id)))).toEqual([false, true, true, true]);
  });
});

describe("Guid", () => {
  const guid = "0123abcd-4567-4abc-9def-0123456789ab";

  // The last text has 33 digits, so it comes back untouched, even with its leading space.
  test.each([
    [guid.toUpperCase().replaceAll("-", ""), guid],
    [` ${guid.toUpperCase()} `, guid],
    ["xyz", "xyz"],
    [` ${guid}0`, ` ${guid}0`],
  ])("normalize(%j) is %j", (text, expected) => {
    expect(Guid.normalize(text)).toBe(expected);
  });

  test("new values are version 4 and differ", () => {
    expect(Guid.isV4Guid(Guid.createValue())).toBe(true);
    expect(Guid.createValue()).not.toBe(Guid.createValue());
    // The empty GUID has the right shape but 0 where version 4 needs a 4. Without the m flag, "$"
    // matches only at the very end, so a trailing line break fails.
    expect([Guid.isGuid(Guid.empty), Guid.isV4Guid(Guid.empty), Guid.isGuid(`${guid}\n`)]).toEqual([
      true,
      false,
      false,
    ]);
  });
});
