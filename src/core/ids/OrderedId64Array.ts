import { SortedArray } from "#core/collections/SortedArray.ts";
import type { Id64String } from "./id64Text.ts";
import { OrderedId64Iterable } from "./OrderedId64Iterable.ts";

/** A set of ids in ascending order. */
export class OrderedId64Array extends SortedArray<Id64String> {
  constructor() {
    super(OrderedId64Iterable.compare);
  }

  get ids(): OrderedId64Iterable {
    return this._array;
  }

  /** The ids themselves, not a copy: they change with this. */
  get array(): readonly Id64String[] {
    return this._array;
  }
}
