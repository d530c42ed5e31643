import { getLowerUint32, getUpperUint32, type Id64String } from "./id64Text.ts";

/** A map keyed by ids held as their two 32-bit words: a look-up by a pair of words builds no text. */
export class Uint32Map<T> {
  /** The values by low word, by their high word. */
  private readonly valuesByUpper = new Map<number, Map<number, T>>();
  private count = 0;

  get size(): number {
    return this.count;
  }

  get isEmpty(): boolean {
    return this.count === 0;
  }

  set(lower: number, upper: number, value: T): void {
    let values = this.valuesByUpper.get(upper);
    if (!values) {
      values = new Map();
      this.valuesByUpper.set(upper, values);
    }
    const before = values.size;
    values.set(lower, value);
    this.count += values.size - before;
  }

  setById(id: Id64String, value: T): void {
    this.set(getLowerUint32(id), getUpperUint32(id), value);
  }

  get(lower: number, upper: number): T | undefined {
    return this.valuesByUpper.get(upper)?.get(lower);
  }

  getById(id: Id64String): T | undefined {
    return this.get(getLowerUint32(id), getUpperUint32(id));
  }

  has(lower: number, upper: number): boolean {
    return this.valuesByUpper.get(upper)?.has(lower) ?? false;
  }

  hasId(id: Id64String): boolean {
    return this.has(getLowerUint32(id), getUpperUint32(id));
  }

  /** Removes an entry; false when it wasn't there. */
  delete(lower: number, upper: number): boolean {
    const values = this.valuesByUpper.get(upper);
    if (!values?.delete(lower)) return false;
    if (values.size === 0) this.valuesByUpper.delete(upper);
    this.count--;
    return true;
  }

  deleteId(id: Id64String): boolean {
    return this.delete(getLowerUint32(id), getUpperUint32(id));
  }

  clear(): void {
    this.valuesByUpper.clear();
    this.count = 0;
  }

  forEach(visit: (lower: number, upper: number, value: T) => void): void {
    for (const [upper, values] of this.valuesByUpper) {
      for (const [lower, value] of values) visit(lower, upper, value);
    }
  }
}
