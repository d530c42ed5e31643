import type { OrderedComparator } from "./compare.ts";
import { type CloneFunction, DuplicatePolicy, SortedArray } from "./SortedArray.ts";

/** A set whose values are told apart, and iterated in order, by a comparison. */
export class ReadonlyOrderedSet<T> implements Iterable<T> {
  protected readonly _array: SortedArray<T>;

  constructor(compare: OrderedComparator<T>, clone?: CloneFunction<T>) {
    this._array = new SortedArray(compare, DuplicatePolicy.Retain, clone);
  }

  get size(): number {
    return this._array.length;
  }

  has(value: T): boolean {
    return this._array.contains(value);
  }

  [Symbol.iterator](): ArrayIterator<T> {
    return this._array[Symbol.iterator]();
  }
}

export class OrderedSet<T> extends ReadonlyOrderedSet<T> {
  /** Adds the value, unless an equivalent one is there. */
  add(value: T): this {
    this._array.insert(value);
    return this;
  }

  /** Removes the equivalent value; false when there was none. */
  delete(value: T): boolean {
    return this._array.remove(value) >= 0;
  }

  clear(): void {
    this._array.clear();
  }
}
