import { isRecord } from "#core/json/isRecord.ts";

/** Returns the records of a list in the answer of a server; none when it is no list. */
export function readJsonList(value: unknown): Readonly<Record<string, unknown>>[] {
  return Array.isArray(value) ? value.filter(isRecord) : [];
}
