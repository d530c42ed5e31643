import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";

/** What tells the vertices of a mesh apart. */
export interface VertexKey {
  readonly position: XYAndZ;
  /** An `OctEncodedNormal`. */
  readonly normal?: number;
  readonly u?: number;
  readonly v?: number;
  /** The index of the colour. */
  readonly color?: number;
  /** The index of the feature. */
  readonly feature?: number;
}

/** Position (3), normal, texture coordinates (2), colour and feature. */
const wordsPerKey = 8;
const initialSlots = 64;

/** Finds vertices again that are the same except for a tolerance. Each new one gets the next index. */
export class VertexMap {
  private readonly toleranceX: number;
  private readonly toleranceY: number;
  private readonly toleranceZ: number;
  /** The rounded keys, one after the other. */
  private keys = new Float64Array(initialSlots * wordsPerKey);
  /** `keys`, as 32-bit words. */
  private words = new Uint32Array(this.keys.buffer);
  /** Indices into `keys` plus 1, at the place that the hash of the key says or after it; 0 for free. */
  private slots = new Uint32Array(initialSlots * 2);
  private count = 0;

  /** `tolerance` is the size of the cells that positions are rounded to; 0 finds exact ones only. */
  constructor(tolerance: XYAndZ) {
    this.toleranceX = tolerance.x;
    this.toleranceY = tolerance.y;
    this.toleranceZ = tolerance.z;
  }

  get length(): number {
    return this.count;
  }

  /** Returns the index of the vertex. `onInsert` is called if it is new. */
  insertKey(key: VertexKey, onInsert?: (index: number) => void): number {
    if ((this.count + 1) * wordsPerKey > this.keys.length) this.grow();
    const { keys, count } = this;
    const at = count * wordsPerKey;
    keys[at] = round(key.position.x, this.toleranceX);
    keys[at + 1] = round(key.position.y, this.toleranceY);
    keys[at + 2] = round(key.position.z, this.toleranceZ);
    keys[at + 3] = key.normal ?? -1;
    keys[at + 4] = key.u ?? 0;
    keys[at + 5] = key.v ?? 0;
    keys[at + 6] = key.color ?? 0;
    keys[at + 7] = key.feature ?? 0;
    const slot = this.findSlot(at);
    const found = this.slots[slot];
    if (found !== 0) return found - 1;
    this.slots[slot] = ++this.count;
    onInsert?.(count);
    return count;
  }

  private findSlot(at: number): number {
    const { words, slots } = this;
    const mask = slots.length - 1;
    let hash = 0;
    for (let i = at * 2; i < (at + wordsPerKey) * 2; i++) {
      hash = Math.imul(hash ^ words[i], 0x9e3779b1);
      hash ^= hash >>> 15;
    }
    for (let slot = hash & mask; ; slot = (slot + 1) & mask) {
      if (slots[slot] === 0 || this.areEqual((slots[slot] - 1) * wordsPerKey, at)) return slot;
    }
  }

  private areEqual(a: number, b: number): boolean {
    const { keys } = this;
    for (let i = 0; i < wordsPerKey; i++) if (keys[a + i] !== keys[b + i]) return false;
    return true;
  }

  private grow(): void {
    const keys = new Float64Array(this.keys.length * 2);
    keys.set(this.keys);
    this.keys = keys;
    this.words = new Uint32Array(keys.buffer);
    this.slots = new Uint32Array(this.slots.length * 2);
    for (let i = 0; i < this.count; i++) this.slots[this.findSlot(i * wordsPerKey)] = i + 1;
  }
}

function round(value: number, tolerance: number): number {
  // Adding 0 makes 0 of -0, whose bits differ.
  return (tolerance > 0 ? Math.round(value / tolerance) : value) + 0;
}
