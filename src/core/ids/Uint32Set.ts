import { getLowerUint32, getUpperUint32, type Id64String } from "./id64Text.ts";

/** A set of ids held as their two 32-bit words: asking for a pair of words builds no text. */
export class Uint32Set {
  /** The low words, by their high word. */
  private readonly lowerByUpper = new Map<number, Set<number>>();
  private count = 0;

  constructor(ids?: Iterable<Id64String>) {
    if (ids) this.addIds(ids);
  }

  get size(): number {
    return this.count;
  }

  get isEmpty(): boolean {
    return this.count === 0;
  }

  add(lower: number, upper: number): void {
    let words = this.lowerByUpper.get(upper);
    if (!words) {
      words = new Set();
      this.lowerByUpper.set(upper, words);
    }
    const before = words.size;
    words.add(lower);
    this.count += words.size - before;
  }

  addId(id: Id64String): void {
    this.add(getLowerUint32(id), getUpperUint32(id));
  }

  addIds(ids: Iterable<Id64String>): void {
    for (const id of textsOf(ids)) this.addId(id);
  }

  /** Removes a pair; false when it wasn't there. */
  delete(lower: number, upper: number): boolean {
    const words = this.lowerByUpper.get(upper);
    if (!words?.delete(lower)) return false;
    if (words.size === 0) this.lowerByUpper.delete(upper);
    this.count--;
    return true;
  }

  deleteId(id: Id64String): boolean {
    return this.delete(getLowerUint32(id), getUpperUint32(id));
  }

  deleteIds(ids: Iterable<Id64String>): void {
    for (const id of textsOf(ids)) this.deleteId(id);
  }

  clear(): void {
    this.lowerByUpper.clear();
    this.count = 0;
  }

  has(lower: number, upper: number): boolean {
    return this.lowerByUpper.get(upper)?.has(lower) ?? false;
  }

  hasPair(pair: { readonly lower: number; readonly upper: number }): boolean {
    return this.has(pair.lower, pair.upper);
  }

  hasId(id: Id64String): boolean {
    return this.has(getLowerUint32(id), getUpperUint32(id));
  }

  forEach(visit: (lower: number, upper: number) => void): void {
    for (const [upper, words] of this.lowerByUpper) for (const lower of words) visit(lower, upper);
  }
}

/** A single text is iterable too, by its letters: here it is one id. */
function textsOf(ids: Iterable<Id64String>): Iterable<Id64String> {
  return typeof ids === "string" ? [ids] : ids;
}
