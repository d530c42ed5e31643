import { createHash } from "node:crypto";
import { Guid, type GuidString } from "#core/ids/Guid.ts";
import type { Id64String } from "#core/ids/Id64.ts";

// SQLite keeps ids as signed 64-bit integers and GUIDs as 16 bytes in the order of their text.

/** The integer of an id text; 0 for "0" and for a text that is no id. */
export function idToInteger(id: Id64String): bigint {
  if (!/^0x[0-9a-f]{1,16}$/i.test(id)) return 0n;
  return BigInt.asIntN(64, BigInt(id));
}

/** The id text of a stored integer; "0" for 0 and NULL. */
export function idFromInteger(value: bigint | number | null): Id64String {
  if (!value) return "0";
  return `0x${(typeof value === "bigint" && value < 0n ? BigInt.asUintN(64, value) : value).toString(16)}`;
}

/** The stored integer of an id in two halves, as text. */
export function toDecimalId(lower: number, upper: number): string {
  // A number holds all digits of most ids: that takes less time than a `BigInt`.
  if (upper < 0x200000) return String(upper * 2 ** 32 + lower);
  return String(BigInt.asIntN(64, (BigInt(upper) << 32n) + BigInt(lower)));
}

/** As a number, or as decimal text where a number can't hold the integer exactly. */
export function toPlainInteger(value: bigint): number | string {
  const number = Number(value);
  return Number.isSafeInteger(number) ? number : String(value);
}

export function guidToBytes(guid: string): Uint8Array {
  return Buffer.from(guid.replaceAll("-", ""), "hex");
}

const hexDigits = Buffer.from("0123456789abcdef");
const guidText = Buffer.alloc(36, "-");

/** Written into one buffer: a text that is put together of pieces takes twice as long to make, and to send. */
export function guidFromBytes(bytes: Uint8Array): string {
  let place = 0;
  for (let i = 0; i < 16; i++) {
    if (i === 4 || i === 6 || i === 8 || i === 10) place++;
    guidText[place++] = hexDigits[bytes[i] >> 4];
    guidText[place++] = hexDigits[bytes[i] & 15];
  }
  return guidText.toString("latin1");
}

/** The same GUID for the same name, in the form of those that are made from names. */
export function guidFromName(name: string): GuidString {
  const digits = createHash("sha1").update(name).digest("hex");
  return Guid.normalize(`${digits.slice(0, 12)}5${digits.slice(13, 16)}8${digits.slice(17, 32)}`);
}
