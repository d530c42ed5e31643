import type { LocalElementChange } from "#common/host/LocalChanges.ts";

/** Elements to which the same was done. */
export interface ChangeGroup extends Pick<LocalElementChange, "kind" | "classFullName"> {
  readonly changes: readonly LocalElementChange[];
}

/** Puts changes of the same kind to elements of the same class together, so that a list of them stays short. */
export function groupChanges(changes: readonly LocalElementChange[]): ChangeGroup[] {
  const groups = Map.groupBy(changes, ({ kind, classFullName }) => `${kind} ${classFullName}`);
  return Array.from(groups.values(), (changes) => {
    const [{ kind, classFullName }] = changes;
    return { kind, classFullName, changes };
  });
}
