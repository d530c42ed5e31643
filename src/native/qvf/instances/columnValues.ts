import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { Guid } from "#core/ids/Guid.ts";
import { julianDayFromIso } from "#native/entosql/julianDay.ts";
import { hasOnlyNumbers } from "#native/geometry/hasOnlyNumbers.ts";
import type { Storage } from "#native/schema/FileSchemas.ts";
import { guidToBytes, idToInteger } from "#native/sqlite/ids.ts";
import type { SqliteValue } from "#native/sqlite/SqliteConnection.ts";

/** A value that doesn't fit its property. `name` is that of the property, in the record. */
export function unfit(name: string, value: unknown, wanted: string): CorvaneError {
  const text = JSON.stringify(value, (_, item) => (typeof item === "number" ? String(item) : item)) ?? String(value);
  return new CorvaneError(VarnixStatus.BadArg, `"${name}" has to be ${wanted}, not ${text.slice(0, 100)}`);
}

/** The stored form of a single value that isn't null. */
export function toColumnValue(name: string, storage: Storage, value: unknown): SqliteValue {
  switch (storage) {
    case "id":
    case "classId":
      return toId(name, value);
    case "integer":
      return toInteger(name, value);
    case "double":
      if (typeof value === "number" && Number.isFinite(value)) return value;
      throw unfit(name, value, "a number");
    case "boolean":
      if (typeof value === "boolean" || value === 0 || value === 1) return value ? 1 : 0;
      throw unfit(name, value, "true or false");
    case "string":
    case "json":
      if (typeof value === "string") return value;
      throw unfit(name, value, "text");
    case "binary":
    case "geometry":
      if (value instanceof Uint8Array) return value;
      throw unfit(name, value, "bytes");
    case "guid":
      if (value === "") return null;
      if (typeof value === "string" && Guid.isGuid(value)) return guidToBytes(value);
      throw unfit(name, value, "a GUID");
    case "dateTime": {
      const day = julianDayFromIso(value instanceof Date ? value.toJSON() : String(value));
      if (Number.isFinite(day)) return day;
      throw unfit(name, value, "a date");
    }
  }
}

function toInteger(name: string, value: unknown): number | bigint {
  if (Number.isSafeInteger(value)) return value as number;
  // Integers that a number can't hold exactly are read as text.
  const isWhole = typeof value === "string" ? /^-?\d{1,19}$/.test(value) : Number.isInteger(value);
  const integer = isWhole ? BigInt(value as string | number) : undefined;
  if (integer === undefined || BigInt.asIntN(64, integer) !== integer)
    throw unfit(name, value, "a whole number of at most 64 bits");
  return integer;
}

/** The stored form of a record that a text column keeps. A text is taken for the JSON of one. */
export function toJsonText(name: string, value: unknown): string {
  if (typeof value === "string") return value;
  if (typeof value !== "object") throw unfit(name, value, "a record");
  // JSON would have null in place of them.
  if (!hasOnlyNumbers(value)) throw unfit(name, value, "a record with finite numbers");
  return JSON.stringify(value);
}

/** The integer of an id; `undefined` for the invalid one. */
export function toId(name: string, value: unknown): bigint | null {
  if (value === "0" || value === "") return null;
  const id = typeof value === "string" ? idToInteger(value) : 0n;
  if (id === 0n) throw new CorvaneError(VarnixStatus.InvalidId, `"${name}" is no id: ${JSON.stringify(value)}`);
  return id;
}

/** Puts a point's coordinates into `values`, from `[x, y]`, `[x, y, z]` or a record. A missing z is 0. */
export function writePoint(name: string, value: unknown, size: 2 | 3, values: unknown[], at: number): void {
  if (typeof value !== "object" || value === null) throw unfit(name, value, "a point");
  const point = value as Record<string, unknown>;
  const isList = Array.isArray(value);
  for (let i = 0; i < size; i++) {
    const coordinate = point[isList ? i : "xyz"[i]] ?? (i === 2 && !("z" in point) ? 0 : undefined);
    if (typeof coordinate !== "number" || !Number.isFinite(coordinate)) throw unfit(name, value, "a point");
    values[at + i] = coordinate;
  }
}
