import { isRecord } from "./isRecord.ts";

/** The records of a list that was stored. What is no list counts as an empty one, and what is no record is left out. */
export function readRecords<T extends object>(list: readonly T[] | undefined): T[] {
  return Array.isArray(list) ? list.filter((item): item is T => isRecord(item)) : [];
}
