import { CompactIdSet } from "#core/ids/CompactIdSet.ts";
import { Id64, type Id64Arg } from "#core/ids/Id64.ts";
import type { EntoSqlBinding } from "./EntoSqlQueryExecutor.ts";

/** More ids than this are bound as one set. */
const maxSingleBindings = 1000;

/** Writes a condition that a property is one of the ids, and adds these to the bindings of the query. */
export function formIdBindings(property: string, ids: Id64Arg, bindings: EntoSqlBinding[]): string {
  const count = Id64.sizeOf(ids);
  if (count === 0) return "FALSE";
  if (count > maxSingleBindings) {
    bindings.push({ type: "idset", value: CompactIdSet.isCompact(ids) ? ids : [...Id64.iterable(ids)] });
    return `InVirtualSet(?, ${property})`;
  }
  for (const value of Id64.iterable(ids)) bindings.push({ type: "id", value });
  return `${property} IN (${Array(count).fill("?").join(",")})`;
}
