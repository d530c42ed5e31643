import type { LocalElementChange } from "#common/host/LocalChanges.ts";

/** Elements to which the same was done. */
export interface ChangeGroup extends Pick<LocalElementChange, "kind" | "classFullName"> {
  /** One change that stands for all. */
  readonly first: LocalElementChange;
  readonly count: number;
}

/** Puts changes of the same kind to elements of the same class together, so that a list of them stays short. */
export function groupChanges(changes: readonly LocalElementChange[]): ChangeGroup[] {
  const groups = Map.groupBy(changes, ({ kind, classFullName }) => `${kind} ${classFullName}`);
  return Array.from(groups.values(), (group) => {
    const [first] = group;
    return { kind: first.kind, classFullName: first.classFullName, first, count: group.length };
  });
}
