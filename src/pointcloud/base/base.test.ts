/*
 * Checks the arithmetic and the radix texts of `ALong`, the byte format of `LittleEndian` by
 * writing and reading back, and the copying path of `Uint16Buffer`. Exact error messages are part
 * of what is checked.
 */
import { describe, expect, test } from "vitest";
import { ABufferInStream, BytesOutStream } from "./ABufferInStream.ts";
import { ALong } from "./ALong.ts";
import { LittleEndian } from "./LittleEndian.ts";
import { Uint16Buffer } from "./Uint16Buffer.ts";

describe("ALong", () => {
  test("divides without losing digits", () => {
    // Lies beyond 2 ** 53, so a detour through plain numbers would lose the last digits.
    const value = ALong.fromHighLow(0x12345678, 0x9abcdef1);
    // Covers a small divisor, one of more than 21 bits, one of more than 32 bits and a negative
    // one.
    for (const divisor of [3, 2 ** 21 + 1, 2 ** 40 + 3, -7]) {
      const restored = value.divInt(divisor).mulInt(divisor).addInt(value.modInt(divisor));
      expect(restored.toString(), `by ${divisor}`).toBe(value.toString());
    }
    // Division cuts toward zero: -3.5 becomes -3, not -4.
    expect(ALong.fromInt(-7).divInt(2).toString()).toBe("-3");
    expect(ALong.fromInt(-7).modInt(3)).toBe(1);
    expect(() => value.divInt(0)).toThrow("AssertNot failed: ALong division by int zero");
  });

  // The last row has twenty digits, just within the limit that the next test exceeds.
  test.each([
    [-255, 16, "-FF"],
    [2 ** 50, 10, "1125899906842624"],
    [2 ** 20 - 1, 2, "1".repeat(20)],
  ])("%d to radix %d and back", (value, radix, text) => {
    expect(ALong.fromInt(value).getRadixString(radix)).toBe(text);
    expect(ALong.fromRadixString(text, radix).toNumber()).toBe(value);
  });

  test("refuses more than 20 digits", () => {
    // 2 ** 20 takes 21 binary digits. The message shows the high and the low half of the value.
    expect(() => ALong.fromInt(2 ** 20).getRadixString(2)).toThrow(
      "AssertNot failed: Failed to convert longHL to string (radix 2): 0;1048576",
    );
  });
});

describe("LittleEndian", () => {
  test("reads what it wrote, the least significant byte first", () => {
    const out = new BytesOutStream();
    LittleEndian.writeStreamLong(out, ALong.fromInt(-2));
    LittleEndian.writeStreamInteger(out, -5);
    LittleEndian.writeStreamInteger3(out, 0xaabbcc);
    LittleEndian.writeStreamFloat(out, 1.5);
    LittleEndian.writeStreamDouble(out, Math.PI);
    // Takes in a letter outside ASCII, a surrogate pair, and the difference between an empty and
    // an absent text.
    for (const text of ["Köln 🌍", "", undefined]) LittleEndian.writeStreamString(out, text);
    const bytes = out.toBytes();
    // -2 has all bits set but the lowest, so its first byte is FE.
    expect([...bytes.subarray(0, 2)]).toEqual([0xfe, 0xff]);
    const stream = new ABufferInStream(bytes, 0, bytes.length);
    expect(LittleEndian.readStreamLong(stream).toNumber()).toBe(-2);
    expect(LittleEndian.readStreamInteger(stream)).toBe(-5);
    expect(LittleEndian.readStreamInteger3(stream)).toBe(0xaabbcc);
    expect(LittleEndian.readStreamFloat(stream)).toBe(1.5);
    expect(LittleEndian.readStreamDouble(stream)).toBe(Math.PI);
    // Reads follow the order of the writes. After these three texts the stream is used up, which
    // the next line relies on.
    expect([1, 2, 3].map(() => LittleEndian.readStreamString(stream))).toEqual(["Köln 🌍", "", undefined]);
    expect(() => LittleEndian.readStreamByte(stream)).toThrow("The data end within a value");
  });

  test("numbers of two bytes at odd addresses", () => {
    // The leading 9 pushes the numbers to an odd address, where `toNativeBuffer` has to copy.
    const bytes = new Uint8Array([9, 1, 2, 3, 4, 5]);
    const numbers = new Uint16Buffer(bytes, 1, 2);
    expect([...numbers.toNativeBuffer()]).toEqual([0x0201, 0x0403]);
    expect(numbers.get(1)).toBe(0x0403);
  });
});
