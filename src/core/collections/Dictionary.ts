import type { OrderedComparator } from "./compare.ts";
import { type CloneFunction, findPosition, shallowClone } from "./SortedArray.ts";

export interface DictionaryEntry<K, V> {
  readonly key: K;
  readonly value: V;
}

/**
 * A map whose keys are told apart, and kept in order, by a comparison. For keys that are objects of equal meaning;
 * where a plain `Map` would do, it is faster.
 */
export class Dictionary<K, V> implements Iterable<DictionaryEntry<K, V>> {
  private readonly sortedKeys: K[] = [];
  /** The value of each key, at the same index. */
  private readonly valuesByKey: V[] = [];
  private readonly compareKeys: OrderedComparator<K>;
  private readonly cloneKey: CloneFunction<K>;
  private readonly cloneValue: CloneFunction<V>;

  constructor(
    compareKeys: OrderedComparator<K>,
    cloneKey: CloneFunction<K> = shallowClone,
    cloneValue: CloneFunction<V> = shallowClone,
  ) {
    this.compareKeys = compareKeys;
    this.cloneKey = cloneKey;
    this.cloneValue = cloneValue;
  }

  get size(): number {
    return this.sortedKeys.length;
  }

  has(key: K): boolean {
    return this.position(key) >= 0;
  }

  get(key: K): V | undefined {
    return this.valuesByKey[this.position(key)];
  }

  /** Stores the value under the key; a key that is present stays itself. */
  set(key: K, value: V): void {
    const position = this.position(key);
    if (position >= 0) this.valuesByKey[position] = this.cloneValue(value);
    else this.insertAt(~position, key, value);
  }

  /** Adds an entry where the key is absent; otherwise changes nothing and returns false. */
  insert(key: K, value: V): boolean {
    return this.findOrInsert(key, value).inserted;
  }

  /** The value under the key: the one that is there, or else a copy of `value`, added now. */
  findOrInsert(key: K, value: V): { value: V; inserted: boolean } {
    const position = this.position(key);
    if (position >= 0) return { value: this.valuesByKey[position], inserted: false };
    return { value: this.insertAt(~position, key, value), inserted: true };
  }

  /** Removes an entry and returns its value. */
  delete(key: K): V | undefined {
    const position = this.position(key);
    if (position < 0) return undefined;
    this.sortedKeys.splice(position, 1);
    return this.valuesByKey.splice(position, 1)[0];
  }

  clear(): void {
    this.sortedKeys.length = 0;
    this.valuesByKey.length = 0;
  }

  forEach(visit: (key: K, value: V) => void): void {
    for (let i = 0; i < this.sortedKeys.length; i++) visit(this.sortedKeys[i], this.valuesByKey[i]);
  }

  keys(): ArrayIterator<K> {
    return this.sortedKeys[Symbol.iterator]();
  }

  values(): ArrayIterator<V> {
    return this.valuesByKey[Symbol.iterator]();
  }

  *[Symbol.iterator](): Generator<DictionaryEntry<K, V>, void, undefined> {
    for (let i = 0; i < this.sortedKeys.length; i++) yield { key: this.sortedKeys[i], value: this.valuesByKey[i] };
  }

  private position(key: K): number {
    return findPosition(this.sortedKeys, key, this.compareKeys);
  }

  private insertAt(index: number, key: K, value: V): V {
    const stored = this.cloneValue(value);
    this.sortedKeys.splice(index, 0, this.cloneKey(key));
    this.valuesByKey.splice(index, 0, stored);
    return stored;
  }
}
