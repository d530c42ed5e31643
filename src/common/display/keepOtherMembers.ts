import { isRecord } from "#core/json/isRecord.ts";

/**
 * Merges a changed record into its stored form, so that what another version of the system wrote there survives.
 * @param stored the JSON as it is stored
 * @param previous what we make of it: members of `stored` that are missing here aren't ours
 * @param next what is to be stored now
 * @returns `next` with the members of `stored` that aren't ours; `undefined` when nothing is left to store
 */
export function keepOtherMembers<T>(stored: unknown, previous: unknown, next: T): T;
export function keepOtherMembers(stored: unknown, previous: unknown, next: unknown): unknown {
  if (Array.isArray(stored) && Array.isArray(previous) && Array.isArray(next)) {
    if (stored.length !== previous.length) return next;
    const texts = previous.map((item) => JSON.stringify(item));
    return next.map((item, i) => {
      const unchanged = texts.indexOf(JSON.stringify(item));
      if (unchanged >= 0) return stored[unchanged];
      return next.length === stored.length ? keepOtherMembers(stored[i], previous[i], item) : item;
    });
  }
  if (!isRecord(stored)) return next;
  if (!isRecord(previous ?? {}) || !isRecord(next ?? {})) return next;

  const before = (previous ?? {}) as Readonly<Record<string, unknown>>;
  const after = (next ?? {}) as Readonly<Record<string, unknown>>;
  const merged: Record<string, unknown> = {};
  for (const [name, value] of Object.entries(stored)) if (!(name in before) && !(name in after)) merged[name] = value;
  for (const [name, value] of Object.entries(after)) {
    if (value !== undefined) merged[name] = keepOtherMembers(stored[name], before[name], value);
  }
  return next === undefined && Object.keys(merged).length === 0 ? undefined : merged;
}
