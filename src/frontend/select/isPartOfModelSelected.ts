import { Id64 } from "#core/ids/Id64.ts";
import type { SelectionSet } from "#frontend/connection/SelectionSet.ts";

/** Whether more is selected than what tools draw, such as the handles of a cut. */
export function isPartOfModelSelected(set: SelectionSet): boolean {
  return set.size > set.elements.size || set.elements.values().some((id) => !Id64.isTransient(id));
}
