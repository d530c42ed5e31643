/*
 * Narrows a query by wrapping it as a subquery and putting a condition on the instance ids around
 * it.
 */
import type { EntoSqlBinding, EntoSqlQueryDef } from "#features/presentation/access/EntoSqlQueryExecutor.ts";
import { formIdBindings } from "#features/presentation/access/formIdBindings.ts";
import type { InstanceKey } from "#features/presentation/keys/Key.ts";

/** Leaves only the rows of some instances in a query for nodes. */
export function filterQueryByInstanceKeys(
  query: EntoSqlQueryDef,
  instanceKeys: readonly InstanceKey[],
): EntoSqlQueryDef {
  // Copied, because formIdBindings may add to the list while the caller's query keeps its own.
  const bindings: EntoSqlBinding[] = [...(query.bindings ?? [])];
  const ids = instanceKeys.map(({ id }) => id);
  const condition = formIdBindings("q.EntoInstanceId", ids, bindings);
  return { ...query, entosql: `SELECT * FROM (${query.entosql}) q WHERE ${condition}`, bindings };
}
