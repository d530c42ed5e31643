import { createContainsPattern } from "#common/presentation/containsPattern.ts";
import { quoteClassName } from "#features/panels/hierarchy/definition/quoteClassName.ts";
import type { VarnixInstanceKey } from "#features/panels/hierarchy/HierarchyNodeKey.ts";
import type { VarnixAccess } from "#features/panels/hierarchy/VarnixAccess.ts";
import { collect } from "#features/presentation/access/collect.ts";
import type { EntoSqlBinding } from "#features/presentation/access/EntoSqlQueryExecutor.ts";
import { genericExecuteQuery } from "#features/presentation/access/genericExecuteQuery.ts";
import { createFundoInstanceLabelSelectClauseFactory } from "#features/presentation/access/InstanceLabelSelectClauseFactory.ts";

/** A tree can be filtered by this many nodes at most. */
export const maxFilteringPaths = 1000;

/** There are too many nodes to filter a tree by. */
export class FilterLimitExceededError extends Error {
  override readonly name = "FilterLimitExceededError";

  constructor(limit = maxFilteringPaths) {
    super(`There are more than ${limit} nodes to filter by`);
  }
}

/**
 * Finds the instances of a class that have a text in their labels. When there are too many, it finds those that are called just
 * so, as people can't type more of such a name, or else not all of them.
 */
export async function findInstancesByLabel(
  varnixAccess: VarnixAccess,
  className: string,
  label: string,
): Promise<VarnixInstanceKey[]> {
  const labels = createFundoInstanceLabelSelectClauseFactory({ classHierarchyInspector: varnixAccess });
  const selector = await labels.createSelectClause({ classAlias: "this", className });
  const { pattern, exactText } = createContainsPattern(label);
  const find = (wanted: string) => {
    const bindings: EntoSqlBinding[] = [{ type: "string", value: wanted }];
    if (exactText !== undefined) bindings.push({ type: "string", value: exactText });
    const query = {
      entosql: `SELECT this.EntoInstanceId FROM ${quoteClassName(className)} this WHERE ${selector} LIKE ? ESCAPE '\\'
        ${exactText === undefined ? "" : `AND contains_text(${selector}, ?)`} LIMIT ?`,
      bindings: [...bindings, { type: "int", value: maxFilteringPaths + 1 } as const],
    };
    return collect(
      genericExecuteQuery({
        queryExecutor: varnixAccess,
        query,
        config: { rowFormat: "Indexes", limit: "unbounded" },
        parseQueryRow: (row) => ({ className, id: String(row[0]) }),
      }),
    );
  };
  const found = await find(pattern);
  if (found.length <= maxFilteringPaths) return found;
  const named = await find(pattern.slice(1, -1));
  return named.length > 0 ? named : found;
}
