import { CompactIdSet } from "#core/ids/CompactIdSet.ts";
import { Id64, type Id64Arg, type Id64String } from "#core/ids/Id64.ts";

/** Stands for the class of elements that exist in views alone. No schema has such a name. */
export const TRANSIENT_ELEMENT_CLASSNAME = "/TRANSIENT";

/** Tells the ids of stored elements from those that exist in views alone. Ids of one kind aren't copied. */
export function parseElementIds<T extends Id64Arg>(
  ids: T,
): { readonly persistent: T | Id64String[]; readonly transient: T | Id64String[] } {
  // Numbers can't hold the ids of those that exist in views alone.
  if (CompactIdSet.toNumbers(ids)) return { persistent: ids, transient: [] };
  const list = Id64.iterable(ids);
  let hasPersistent = false;
  let hasTransient = false;
  for (const id of list) {
    if (Id64.isTransient(id)) hasTransient = true;
    else hasPersistent = true;
    if (hasPersistent && hasTransient) {
      const { persistent = [], transient = [] } = Object.groupBy(list, (other) =>
        Id64.isTransient(other) ? "transient" : "persistent",
      );
      return { persistent, transient };
    }
  }
  return hasTransient ? { persistent: [], transient: ids } : { persistent: ids, transient: [] };
}
