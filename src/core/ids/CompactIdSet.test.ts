/*
 * Runs each entry of `uses` on a common `Set` and on a compact one with the same ids, and expects
 * equal results. The second operand is tried as either kind.
 */
import { expect, test } from "vitest";
import { CompactIdSet } from "./CompactIdSet.ts";
import { CompressedId64Set } from "./CompressedId64Set.ts";

const ids = ["0x1", "0x2", "0x3", "0x20", "0x35", "0x20000000001"];
/**
 * Two ids are shared with `ids` and one is not, so the set operations have something to keep and
 * something to drop.
 */
const others = ["0x2", "0x35", "0x36"];
/** No number can hold it. */
const farId = "0xffffff0000000001";

const uses: Record<string, (set: Set<string>, other: Set<string>) => unknown> = {
  size: (set) => set.size,
  has: (set) => [...others, "0x0", farId].map((id) => set.has(id)),
  "add, then read": (set) => [...set.add("0x4")].toSorted(),
  "delete, then read": (set) => [set.delete("0x2"), set.delete("0x2"), set.size, [...set]],
  clear: (set) => [set.clear(), set.size, [...set]],
  forEach: (set) => {
    const seen: unknown[] = [];
    // The third argument is left out: it is the set itself, which differs between the two runs.
    set.forEach((...args) => void seen.push(...args.slice(0, 2)));
    return seen;
  },
  entries: (set) => [...set.entries()],
  "a common copy": (set) => [...new Set(set)],
  "a copy that changes": (set) => [CompactIdSet.copy(set).delete("0x1"), set.has("0x1")],
  "the methods of sets": (set, other) => [
    ...[set.union(other), set.intersection(other), set.difference(other), set.symmetricDifference(other)].map((all) =>
      [...all].toSorted(),
    ),
    [set.isSubsetOf(other), set.isSupersetOf(other), set.isDisjointFrom(other)],
  ],
  "as the other one": (set, other) => [other.difference(set), other.union(set), other.isDisjointFrom(set)],
  subtract: (set, other) =>
    [CompactIdSet.subtract(set, other), CompactIdSet.subtract(other, set)].map((all) => [...all]),
  join: (set, other) => [...CompactIdSet.join([set, new Set(), other])].toSorted(),
  // Keeps 0x2 and 0x20 for their even lower half, and 0x20000000001, whose halves are 1 and 512,
  // for its upper one.
  filter: (set) => [...CompactIdSet.filter(set, (lower, upper) => lower % 2 === 0 || upper > 0)],
  compress: (set) => CompactIdSet.compress(set),
};

test.each(Object.keys(uses))("a compact set is used as a common one: %s", (name) => {
  // The second list can't be turned into numbers, which leads through the paths that work on
  // texts.
  for (const own of [ids, [...ids, farId]])
    for (const createOther of [(list: string[]) => new Set(list), createCompact]) {
      // Both runs get new sets, since some uses change theirs.
      const expected = uses[name](new Set(own), new Set(others));
      expect(uses[name](createCompact(own), createOther(others))).toEqual(expected);
    }
});

function createCompact(list: string[]): Set<string> {
  return new CompactIdSet(CompressedId64Set.sortAndCompress(list));
}
