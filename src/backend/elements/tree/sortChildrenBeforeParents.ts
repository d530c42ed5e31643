import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import type { Id64String } from "#core/ids/Id64.ts";

/**
 * Puts elements into groups without a child and its parent in one, the lowest first: for a chain of three the last one,
 * the middle one, and the first. Each group keeps the order of the ids.
 */
export function sortChildrenBeforeParents(varnix: VarnixDb, ids: readonly Id64String[]): Id64String[][] {
  const parents = new Map(ids.map((id) => [id, varnix.elements.queryParent(id)]));
  const groups: Id64String[][] = [];
  for (let rest = ids; ; ) {
    const given = new Set(rest);
    const isChild = (id: Id64String) => given.has(parents.get(id) ?? "");
    groups.unshift(rest.filter((id) => !isChild(id)));
    const children = rest.filter(isChild);
    if (children.length === 0) return groups;
    rest = children;
  }
}
