import { isRecord } from "./isRecord.ts";

/**
 * The records of a list that was stored. Anything that isn't a list counts as an empty one, and anything that isn't a record
 * is left out.
 */
export function readRecords<T extends object>(list: readonly T[] | undefined): T[] {
  return Array.isArray(list) ? list.filter((item): item is T => isRecord(item)) : [];
}
