import type { OrderedComparator } from "./compare.ts";

/** What an insertion does where an equivalent value is present. */
export const DuplicatePolicy = {
  /** Both stay, side by side in no fixed order. */
  Allow: 0,
  /** The present value stays, the new one is dropped. */
  Retain: 1,
  /** The new value takes the place of the present one. */
  Replace: 2,
} as const;
export type DuplicatePolicy = (typeof DuplicatePolicy)[keyof typeof DuplicatePolicy];

export type CloneFunction<T> = (value: T) => T;
export const shallowClone = <T>(value: T): T => value;

/** Where a value is in a sorted list, or where it would go. */
export interface LowerBound {
  readonly index: number;
  readonly equal: boolean;
}

/**
 * Finds the place of a value in a sorted list. `criterion` compares the sought value with an element: negative when
 * the value comes before it. Of several equivalent elements any may be found.
 */
export function lowerBoundOfEquivalent<T>(list: readonly T[], criterion: (element: T) => number): LowerBound {
  const position = findPosition(list, criterion, compareByCriterion);
  return position < 0 ? { index: ~position, equal: false } : { index: position, equal: true };
}

const compareByCriterion = <T>(criterion: (element: T) => number, element: T): number => criterion(element);

/** The index of an element equivalent to `value`, or `~index` of the place where it would go. */
export function findPosition<T, U>(list: readonly T[], value: U, compare: OrderedComparator<U, T>): number {
  let low = 0;
  let high = list.length;
  while (low < high) {
    const middle = (low + high) >>> 1;
    const order = compare(value, list[middle]);
    if (order === 0) return middle;
    if (order < 0) high = middle;
    else low = middle + 1;
  }
  return ~low;
}

/** A list kept in the order of a comparison. Classes that derive from it decide how it changes. */
export class ReadonlySortedArray<T> implements Iterable<T> {
  protected readonly _array: T[] = [];
  protected readonly _compare: OrderedComparator<T>;
  protected readonly _duplicatePolicy: DuplicatePolicy;
  private readonly cloneElement: CloneFunction<T>;

  /** `duplicates`: a policy, or whether equivalent values may stay beside each other. */
  protected constructor(
    compare: OrderedComparator<T>,
    duplicates: DuplicatePolicy | boolean = false,
    clone: CloneFunction<T> = shallowClone,
  ) {
    this._compare = compare;
    this._duplicatePolicy =
      typeof duplicates === "number" ? duplicates : duplicates ? DuplicatePolicy.Allow : DuplicatePolicy.Retain;
    this.cloneElement = clone;
  }

  get length(): number {
    return this._array.length;
  }

  get isEmpty(): boolean {
    return this._array.length === 0;
  }

  get(index: number): T | undefined {
    return this._array[index];
  }

  /** The index of an element equivalent to the value, or -1. */
  indexOf(value: T): number {
    return Math.max(-1, findPosition(this._array, value, this._compare));
  }

  contains(value: T): boolean {
    return findPosition(this._array, value, this._compare) >= 0;
  }

  findEqual(value: T): T | undefined {
    return this._array[findPosition(this._array, value, this._compare)];
  }

  lowerBound(value: T): LowerBound {
    return lowerBoundOfEquivalent(this._array, (element) => this._compare(value, element));
  }

  forEach(visit: (value: T) => void): void {
    for (const value of this._array) visit(value);
  }

  [Symbol.iterator](): ArrayIterator<T> {
    return this._array[Symbol.iterator]();
  }

  /** Puts a copy of the value in its place. Returns the index of the value that is there afterwards. */
  protected _insert(value: T): number {
    const position = findPosition(this._array, value, this._compare);
    if (position < 0) {
      this._array.splice(~position, 0, this.cloneElement(value));
      return ~position;
    }
    if (this._duplicatePolicy === DuplicatePolicy.Allow) this._array.splice(position, 0, this.cloneElement(value));
    else if (this._duplicatePolicy === DuplicatePolicy.Replace) this._array[position] = this.cloneElement(value);
    return position;
  }

  /** Removes an equivalent element. Returns the index it had, or -1. */
  protected _remove(value: T): number {
    const position = findPosition(this._array, value, this._compare);
    if (position < 0) return -1;
    this._array.splice(position, 1);
    return position;
  }

  protected _clear(): void {
    this._array.length = 0;
  }

  /** Empties the list and returns what it held, in order. */
  protected _extractArray(): T[] {
    return this._array.splice(0);
  }
}

/** A sorted list that anyone may change. */
export class SortedArray<T> extends ReadonlySortedArray<T> {
  constructor(compare: OrderedComparator<T>, duplicates?: DuplicatePolicy | boolean, clone?: CloneFunction<T>) {
    super(compare, duplicates, clone);
  }

  /** Puts a copy of the value in its place. Returns the index of the value that is there afterwards. */
  insert(value: T): number {
    return this._insert(value);
  }

  /** Removes an equivalent element. Returns the index it had, or -1. */
  remove(value: T): number {
    return this._remove(value);
  }

  clear(): void {
    this._clear();
  }

  /** Empties the list and returns what it held, in order. */
  extractArray(): T[] {
    return this._extractArray();
  }
}
