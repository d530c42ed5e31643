import { CompressedId64Set } from "#core/ids/CompressedId64Set.ts";
import { Id64 } from "#core/ids/Id64.ts";
import type { InstanceKeyProps, InstanceKeysProps } from "./KeySetProps.ts";

/** Makes a key of each id. The invalid id alone is none. */
export function listInstanceKeys(keys: readonly InstanceKeysProps[]): InstanceKeyProps[] {
  return keys.flatMap(([className, ids]) => {
    const list = typeof ids !== "string" ? ids : ids === Id64.invalid ? [] : CompressedId64Set.iterable(ids);
    return Array.from(list, (id) => ({ className, id }));
  });
}
