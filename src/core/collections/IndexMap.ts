import type { OrderedComparator } from "./compare.ts";
import { Dictionary } from "./Dictionary.ts";
import type { CloneFunction } from "./SortedArray.ts";

/** Numbers distinct values from 0 in the order they come: an equivalent value gets the number that is given. */
export class IndexMap<T> {
  private readonly indices: Dictionary<T, number>;

  constructor(compare: OrderedComparator<T>, clone?: CloneFunction<T>) {
    this.indices = new Dictionary(compare, clone);
  }

  get length(): number {
    return this.indices.size;
  }

  /** The index of a value, which gets the next one when it is new. */
  insert(value: T): number {
    return this.indices.findOrInsert(value, this.indices.size).value;
  }

  /** The index of a value, or -1. */
  indexOf(value: T): number {
    return this.indices.get(value) ?? -1;
  }

  /** The values, each at its index. */
  toArray(): T[] {
    const values = new Array<T>(this.indices.size);
    this.indices.forEach((value, index) => {
      values[index] = value;
    });
    return values;
  }
}
