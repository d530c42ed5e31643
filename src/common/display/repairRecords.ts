import { readRecords } from "#core/json/readRecords.ts";

/**
 * Returns the records of a list in the JSON of a style or model. What else the list holds is removed from the JSON, so
 * that objects made from the records have the same places there.
 */
export function repairRecords<K extends string, T extends object>(
  container: { [key in K]?: T[] },
  key: K,
): readonly T[] {
  const stored = container[key];
  const records = readRecords(stored);
  if (records.length === stored?.length) return records;
  if (records.length > 0) container[key] = records;
  else delete container[key];
  return records;
}
