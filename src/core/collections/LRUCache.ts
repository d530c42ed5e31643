import type { OrderedComparator } from "./compare.ts";
import { Dictionary } from "./Dictionary.ts";

/** An entry of a cache, linked to those used just before and after it. */
export interface LRUEntry<K, V> {
  readonly key: K;
  value: V;
  older: LRUEntry<K, V> | undefined;
  newer: LRUEntry<K, V> | undefined;
}

/** What a cache finds its entries by: a `Map`, or a `Dictionary` where keys need a comparison. */
export interface LRUEntryContainer<K, V> {
  readonly size: number;
  get(key: K): LRUEntry<K, V> | undefined;
  set(key: K, entry: LRUEntry<K, V>): unknown;
  delete(key: K): unknown;
  clear(): void;
}

/** Keeps up to `limit` entries; one more pushes out the one that was not used for longest. */
export class LRUCache<K, V> implements Iterable<[K, V]> {
  readonly limit: number;
  size = 0;
  oldest: LRUEntry<K, V> | undefined = undefined;
  newest: LRUEntry<K, V> | undefined = undefined;
  private readonly container: LRUEntryContainer<K, V>;

  constructor(limit: number, container: LRUEntryContainer<K, V>) {
    this.limit = limit;
    this.container = container;
  }

  /** Stores the value as the newest. */
  set(key: K, value: V): this {
    const present = this.container.get(key);
    if (present !== undefined) {
      present.value = value;
      this.markAsUsed(present);
      return this;
    }
    this.append(key, value);
    if (this.size > this.limit && this.oldest) this.remove(this.oldest);
    return this;
  }

  /** The value under the key, which becomes the newest. */
  get(key: K): V | undefined {
    const entry = this.container.get(key);
    if (entry === undefined) return undefined;
    this.markAsUsed(entry);
    return entry.value;
  }

  /** Removes an entry and returns its value. */
  delete(key: K): V | undefined {
    const entry = this.container.get(key);
    if (!entry) return undefined;
    this.remove(entry);
    return entry.value;
  }

  /** Removes the oldest entry and returns it. */
  shift(): [K, V] | undefined {
    const entry = this.oldest;
    if (!entry) return undefined;
    this.remove(entry);
    return [entry.key, entry.value];
  }

  clear(): void {
    this.container.clear();
    this.oldest = undefined;
    this.newest = undefined;
    this.size = 0;
  }

  /**
   * Replaces all entries by these, oldest first. Throws "overflow" when there are more than the limit, and then holds
   * the first ones up to it; a limit of 0 is none here.
   */
  assign(pairs: Iterable<readonly [K, V]>): void {
    this.clear();
    for (const [key, value] of pairs) {
      const present = this.container.get(key);
      if (present !== undefined) {
        present.value = value;
        this.markAsUsed(present);
      } else {
        if (this.limit > 0 && this.size >= this.limit) throw new Error("overflow");
        this.append(key, value);
      }
    }
  }

  /** Visits the entries from oldest to newest. */
  forEach(visit: (value: V, key: K, cache: this) => void, thisObject?: unknown): void {
    const receiver = typeof thisObject === "object" && thisObject !== null ? thisObject : this;
    for (const [key, value] of this) visit.call(receiver, value, key, this);
  }

  *[Symbol.iterator](): Generator<[K, V], void, undefined> {
    // The next entry is taken first: the caller may remove or use the one it gets.
    for (let entry = this.oldest, next = entry?.newer; entry; entry = next, next = entry?.newer) {
      yield [entry.key, entry.value];
    }
  }

  private append(key: K, value: V): void {
    const entry: LRUEntry<K, V> = { key, value, older: this.newest, newer: undefined };
    this.container.set(key, entry);
    if (this.newest) this.newest.newer = entry;
    else this.oldest = entry;
    this.newest = entry;
    this.size++;
  }

  /** The hot path: comparing with `undefined` costs V8 less than asking whether there is an object. */
  private markAsUsed(entry: LRUEntry<K, V>): void {
    const newer = entry.newer;
    const newest = this.newest;
    if (newer === undefined || newest === undefined) return;
    const older = entry.older;
    newer.older = older;
    if (older !== undefined) older.newer = newer;
    else this.oldest = newer;

    newest.newer = entry;
    entry.older = newest;
    entry.newer = undefined;
    this.newest = entry;
  }

  private remove(entry: LRUEntry<K, V>): void {
    const { older, newer } = entry;
    this.container.delete(entry.key);
    if (older) older.newer = newer;
    else this.oldest = newer;
    if (newer) newer.older = older;
    else this.newest = older;
    entry.older = undefined;
    entry.newer = undefined;
    this.size--;
  }
}

/** A cache whose keys are told apart like those of a `Map`. */
export class LRUMap<K, V> extends LRUCache<K, V> {
  constructor(limit: number) {
    super(limit, new Map());
  }
}

/** A cache whose keys are told apart by a comparison. */
export class LRUDictionary<K, V> extends LRUCache<K, V> {
  constructor(limit: number, compareKeys: OrderedComparator<K>) {
    super(limit, new Dictionary<K, LRUEntry<K, V>>(compareKeys));
  }
}
