/** Says which of two elements comes first: negative, zero or positive. */
export interface Comparator<T> {
  compare(a: T, b: T): number;
}

/** A list that grows. */
export class AList<T> implements Iterable<T> {
  private readonly elements: T[];

  /** @param _initialCapacity is a hint only */
  constructor(_initialCapacity = 10) {
    this.elements = [];
  }

  size(): number {
    return this.elements.length;
  }

  add(element: T): void {
    this.elements.push(element);
  }

  /** Inserts the element before the one at `index`. */
  addAt(index: number, element: T): void {
    this.elements.splice(index, 0, element);
  }

  remove(index: number): void {
    this.elements.splice(index, 1);
  }

  get(index: number): T {
    return this.elements[index];
  }

  /** Returns where the same object first stands, or -1. */
  indexOf(element: T): number {
    return this.elements.indexOf(element);
  }

  contains(element: T): boolean {
    return this.elements.includes(element);
  }

  clear(): void {
    this.elements.length = 0;
  }

  sort(comparator: Comparator<T>): void {
    this.elements.sort((a, b) => comparator.compare(a, b));
  }

  /** Returns the elements themselves, not a copy. The argument isn't used. */
  toArray(_target?: unknown): T[] {
    return this.elements;
  }

  [Symbol.iterator](): Iterator<T> {
    return this.elements.values();
  }
}
