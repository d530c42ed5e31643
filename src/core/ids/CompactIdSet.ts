import { CompressedId64Set } from "./CompressedId64Set.ts";
import { getLowerUint32, getUpperUint32, type Id64String } from "./id64Text.ts";

/**
 * A set of many ids that is there at once and takes little memory: ids get texts of their own while somebody reads them. When it
 * is changed, it becomes a common set, which takes some tenths of a second for a million ids.
 */
export class CompactIdSet extends Set<Id64String> {
  /** `undefined` once this is a common set. */
  private text: CompressedId64Set | undefined;
  private count = 0;
  private sorted: Float64Array | undefined;

  constructor(ids: CompressedId64Set) {
    super();
    this.text = ids;
    this.count = CompressedId64Set.count(ids);
  }

  /** Returns a set of its own, without reading the ids of a compact one. */
  static copy(ids: ReadonlySet<Id64String>): Set<Id64String> {
    return ids instanceof CompactIdSet && ids.text !== undefined ? new CompactIdSet(ids.text) : new Set(ids);
  }

  /** Returns the text of ids in any order. */
  static compress(ids: Iterable<Id64String>): CompressedId64Set {
    const text = ids instanceof CompactIdSet ? ids.text : undefined;
    return text ?? CompressedId64Set.sortAndCompress(ids);
  }

  /** Returns the ids of a compact set as numbers in ascending order; `undefined` for other sets, and where one is too large. */
  static toNumbers(ids: unknown): Float64Array | undefined {
    if (!(ids instanceof CompactIdSet) || ids.text === undefined) return undefined;
    ids.sorted ??= CompressedId64Set.toNumbers(ids.text);
    return ids.sorted;
  }

  /** Returns the ids that others don't have. */
  static subtract(ids: ReadonlySet<Id64String>, others: ReadonlySet<Id64String>): Set<Id64String> {
    if (others.size === 0) return CompactIdSet.copy(ids);
    if (CompactIdSet.isCompact(ids) || CompactIdSet.isCompact(others)) {
      const own = CompactIdSet.readNumbers(ids);
      const taken = CompactIdSet.readNumbers(others);
      if (own && taken) return new CompactIdSet(CompressedId64Set.compressNumbers(subtractNumbers(own, taken)));
    }
    return new Set(ids).difference(others);
  }

  /** Returns the ids that are in any of the sets. */
  static join(sets: readonly ReadonlySet<Id64String>[]): Set<Id64String> {
    const filled = sets.filter(({ size }) => size > 0);
    if (filled.length === 1) return CompactIdSet.copy(filled[0]);
    if (filled.some(CompactIdSet.isCompact)) {
      const lists = filled.map((ids) => CompactIdSet.readNumbers(ids));
      if (lists.every((list) => list !== undefined)) {
        const all = new Float64Array(lists.reduce((length, list) => length + list.length, 0));
        let length = 0;
        for (const list of lists) {
          all.set(list, length);
          length += list.length;
        }
        return new CompactIdSet(CompressedId64Set.compressNumbers(all));
      }
    }
    const all = new Set<Id64String>();
    for (const ids of filled) for (const id of ids) all.add(id);
    return all;
  }

  /** Returns the ids that pass a test, which is given their halves. */
  static filter(ids: ReadonlySet<Id64String>, test: (lower: number, upper: number) => boolean): Set<Id64String> {
    const numbers = CompactIdSet.toNumbers(ids);
    if (!numbers) return new Set(ids.values().filter((id) => test(getLowerUint32(id), getUpperUint32(id))));
    const kept = numbers.filter((id) => test(id >>> 0, Math.floor(id / 2 ** 32)));
    return kept.length < numbers.length
      ? new CompactIdSet(CompressedId64Set.compressNumbers(kept))
      : CompactIdSet.copy(ids);
  }

  /** Visits the halves of all ids. Those of a compact set get no texts for it. */
  static forEachPair(ids: Iterable<Id64String>, visit: (lower: number, upper: number) => void): void {
    const numbers = CompactIdSet.toNumbers(ids);
    if (numbers) for (const id of numbers) visit(id >>> 0, Math.floor(id / 2 ** 32));
    else for (const id of ids) visit(getLowerUint32(id), getUpperUint32(id));
  }

  /** Whether this is no common set. */
  static isCompact(ids: unknown): ids is CompactIdSet {
    return ids instanceof CompactIdSet && ids.text !== undefined;
  }

  private static readNumbers(ids: ReadonlySet<Id64String>): Float64Array | undefined {
    return CompactIdSet.toNumbers(ids) ?? CompressedId64Set.toNumbers(CompactIdSet.compress(ids));
  }

  /** Gives all ids texts, for changes and questions that only a common set can answer. */
  private expand(): void {
    const { text } = this;
    if (text === undefined) return;
    this.text = undefined;
    this.sorted = undefined;
    for (const id of CompressedId64Set.iterable(text)) super.add(id);
  }

  override get size(): number {
    return this.text === undefined ? super.size : this.count;
  }

  override has(id: Id64String): boolean {
    const numbers = CompactIdSet.toNumbers(this);
    if (numbers) return hasNumber(numbers, Number(id));
    this.expand();
    return super.has(id);
  }

  override add(id: Id64String): this {
    this.expand();
    return super.add(id);
  }

  override delete(id: Id64String): boolean {
    this.expand();
    return super.delete(id);
  }

  override clear(): void {
    this.text = undefined;
    this.sorted = undefined;
    super.clear();
  }

  override values(): SetIterator<Id64String> {
    return this.text === undefined ? super.values() : Iterator.from(CompressedId64Set.iterable(this.text));
  }

  override keys(): SetIterator<Id64String> {
    return this.values();
  }

  override [Symbol.iterator](): SetIterator<Id64String> {
    return this.values();
  }

  override entries(): SetIterator<[Id64String, Id64String]> {
    this.expand();
    return super.entries();
  }

  override forEach(visit: (id: Id64String, same: Id64String, set: Set<Id64String>) => void, scope?: unknown): void {
    for (const id of this) visit.call(scope, id, id, this);
  }

  override difference<T>(other: ReadonlySetLike<T>): Set<Id64String> {
    this.expand();
    return super.difference(other);
  }

  override union<T>(other: ReadonlySetLike<T>): Set<T | Id64String> {
    this.expand();
    return super.union(other);
  }

  override intersection<T>(other: ReadonlySetLike<T>): Set<T & Id64String> {
    this.expand();
    return super.intersection(other);
  }

  override symmetricDifference<T>(other: ReadonlySetLike<T>): Set<T | Id64String> {
    this.expand();
    return super.symmetricDifference(other);
  }

  override isSubsetOf(other: ReadonlySetLike<unknown>): boolean {
    this.expand();
    return super.isSubsetOf(other);
  }

  override isSupersetOf(other: ReadonlySetLike<unknown>): boolean {
    this.expand();
    return super.isSupersetOf(other);
  }

  override isDisjointFrom(other: ReadonlySetLike<unknown>): boolean {
    this.expand();
    return super.isDisjointFrom(other);
  }
}

/** Whether a list in ascending order has a number. */
function hasNumber(numbers: Float64Array, number: number): boolean {
  let low = 0;
  let high = numbers.length;
  while (low < high) {
    const middle = (low + high) >>> 1;
    if (numbers[middle] < number) low = middle + 1;
    else high = middle;
  }
  return numbers[low] === number;
}

/** Returns the numbers that another list doesn't have. Both are in ascending order. */
function subtractNumbers(numbers: Float64Array, others: Float64Array): Float64Array {
  const kept = new Float64Array(numbers.length);
  let length = 0;
  let at = 0;
  for (let i = 0; i < numbers.length; i++) {
    const number = numbers[i];
    while (others[at] < number) at++;
    if (others[at] !== number) kept[length++] = number;
  }
  return kept.subarray(0, length);
}
