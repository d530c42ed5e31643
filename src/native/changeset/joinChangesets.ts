import { ChangeGroup } from "./ChangeGroup.ts";

/** Joins changesets that follow one another. The result may be one of them. */
export function joinChangesets(changesets: readonly Uint8Array[]): Uint8Array {
  const filled = changesets.filter(({ length }) => length > 0);
  if (filled.length < 2) return filled.at(0) ?? new Uint8Array();
  const group = new ChangeGroup();
  for (const changes of filled) group.add(changes);
  return group.toChangeset();
}
