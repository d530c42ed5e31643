import type { Id64String } from "./id64Text.ts";

/** Ids in ascending order of their values. */
export type OrderedId64Iterable = Iterable<Id64String>;

/** Sets as plain sequences in ascending order: two are merged in one pass, without building a set. */
export const OrderedId64Iterable = {
  compare,
  sortArray: (ids: Id64String[]): Id64String[] => ids.sort(compare),
  areEqualSets,
  isEmptySet: (ids: OrderedId64Iterable): boolean => ids[Symbol.iterator]().next().done === true,
  unique: (ids: OrderedId64Iterable): Id64String[] => [...uniqueIterator(ids)],
  union: (a: OrderedId64Iterable, b: OrderedId64Iterable): Id64String[] => [...unionIterator(a, b)],
  intersection: (a: OrderedId64Iterable, b: OrderedId64Iterable): Id64String[] => [...intersectionIterator(a, b)],
  difference: (a: OrderedId64Iterable, b: OrderedId64Iterable): Id64String[] => [...differenceIterator(a, b)],
  uniqueIterator,
  unionIterator,
  intersectionIterator,
  differenceIterator,
} as const;

/** Well-formed ids have no leading zeros: a shorter text is a lower value. */
function compare(a: Id64String, b: Id64String): number {
  return a.length - b.length || (a < b ? -1 : a > b ? 1 : 0);
}

function areEqualSets(a: OrderedId64Iterable, b: OrderedId64Iterable): boolean {
  if (a === b) return true;
  for (const [, inA, inB] of merge(a, b)) if (!inA || !inB) return false;
  return true;
}

function* uniqueIterator(ids: OrderedId64Iterable): Generator<Id64String, void, undefined> {
  let previous: Id64String | undefined;
  for (const id of ids) {
    if (id !== previous) yield id;
    previous = id;
  }
}

function* unionIterator(a: OrderedId64Iterable, b: OrderedId64Iterable): Generator<Id64String, void, undefined> {
  for (const [id] of merge(a, b)) yield id;
}

function* intersectionIterator(a: OrderedId64Iterable, b: OrderedId64Iterable): Generator<Id64String, void, undefined> {
  for (const [id, inA, inB] of merge(a, b)) if (inA && inB) yield id;
}

/** The ids of `a` that are not in `b`. */
function* differenceIterator(a: OrderedId64Iterable, b: OrderedId64Iterable): Generator<Id64String, void, undefined> {
  for (const [id, , inB] of merge(a, b)) if (!inB) yield id;
}

/** Every id of either once, with whether it is in each. */
function* merge(
  a: OrderedId64Iterable,
  b: OrderedId64Iterable,
): Generator<[id: Id64String, inA: boolean, inB: boolean], void, undefined> {
  const left = uniqueIterator(a);
  const right = uniqueIterator(b);
  let fromA = left.next().value;
  let fromB = right.next().value;
  while (fromA !== undefined || fromB !== undefined) {
    const order = fromA === undefined ? 1 : fromB === undefined ? -1 : compare(fromA, fromB);
    const id = order <= 0 ? fromA : fromB;
    if (id !== undefined) yield [id, order <= 0, order >= 0];
    if (order <= 0) fromA = left.next().value;
    if (order >= 0) fromB = right.next().value;
  }
}
