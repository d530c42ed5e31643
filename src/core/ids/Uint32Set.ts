import { CompactIdSet } from "./CompactIdSet.ts";
import { getLowerUint32, getUpperUint32, type Id64String } from "./id64Text.ts";

/** How many ids share a mask: neighbours are mostly there together, and masks of 16 bits are the fastest numbers. */
const maskBits = 4;
const maskSize = 1 << maskBits;

/** A set of ids held as their two 32-bit words: asking for a pair of words builds no text. */
export class Uint32Set {
  /** Masks of the last bits of low words, keyed by high word, then by the low word without these bits. */
  private readonly masksByUpper = new Map<number, Map<number, number>>();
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
    this.addMask(lower >>> maskBits, upper, 1 << (lower & (maskSize - 1)));
  }

  private addMask(key: number, upper: number, mask: number): void {
    let masks = this.masksByUpper.get(upper);
    if (!masks) {
      masks = new Map();
      this.masksByUpper.set(upper, masks);
    }
    const before = masks.get(key) ?? 0;
    const added = mask & ~before;
    if (added === 0) return;
    masks.set(key, before | added);
    for (let rest = added; rest !== 0; rest &= rest - 1) this.count++;
  }

  addId(id: Id64String): void {
    this.add(getLowerUint32(id), getUpperUint32(id));
  }

  addIds(ids: Iterable<Id64String>): void {
    const numbers = CompactIdSet.toNumbers(ids);
    if (numbers) this.addAscending(numbers);
    else for (const id of textsOf(ids)) this.addId(id);
  }

  /** Looks up each mask once. */
  private addAscending(ids: Float64Array): void {
    for (let i = 0; i < ids.length; ) {
      const start = ids[i] - (ids[i] % maskSize);
      let mask = 0;
      for (; ids[i] < start + maskSize; i++) mask |= 1 << (ids[i] - start);
      this.addMask((start >>> 0) / maskSize, Math.floor(start / 2 ** 32), mask);
    }
  }

  /** Removes a pair; false when it wasn't there. */
  delete(lower: number, upper: number): boolean {
    const masks = this.masksByUpper.get(upper);
    const key = lower >>> maskBits;
    const before = masks?.get(key) ?? 0;
    const mask = before & ~(1 << (lower & (maskSize - 1)));
    if (!masks || mask === before) return false;
    if (mask === 0) masks.delete(key);
    else masks.set(key, mask);
    if (masks.size === 0) this.masksByUpper.delete(upper);
    this.count--;
    return true;
  }

  deleteId(id: Id64String): boolean {
    return this.delete(getLowerUint32(id), getUpperUint32(id));
  }

  deleteIds(ids: Iterable<Id64String>): void {
    CompactIdSet.forEachPair(textsOf(ids), (lower, upper) => void this.delete(lower, upper));
  }

  clear(): void {
    this.masksByUpper.clear();
    this.count = 0;
  }

  has(lower: number, upper: number): boolean {
    const mask = this.masksByUpper.get(upper)?.get(lower >>> maskBits);
    return mask !== undefined && (mask & (1 << (lower & (maskSize - 1)))) !== 0;
  }

  hasPair(pair: { readonly lower: number; readonly upper: number }): boolean {
    return this.has(pair.lower, pair.upper);
  }

  hasId(id: Id64String): boolean {
    return this.has(getLowerUint32(id), getUpperUint32(id));
  }

  /** Neighbours come together, in ascending order. */
  forEach(visit: (lower: number, upper: number) => void): void {
    for (const [upper, masks] of this.masksByUpper)
      for (const [key, mask] of masks)
        for (let bit = 0; bit < maskSize; bit++) if ((mask >>> bit) & 1) visit(key * maskSize + bit, upper);
  }
}

/** A single text is iterable too, by its letters: here it is one id. */
function textsOf(ids: Iterable<Id64String>): Iterable<Id64String> {
  return typeof ids === "string" ? [ids] : ids;
}
