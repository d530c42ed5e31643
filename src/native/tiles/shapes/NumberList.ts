import { briefArrays } from "./ShortArrays.ts";

/** Entries that a new list has memory for. */
const firstRoom = 2 ** 8;
/** A list that has grown beyond this many entries gives its memory back. */
const maxRoom = 2 ** 20;

/**
 * A list that grows, for a function that makes one at each call: it keeps its memory from call to call. Fresh memory, which
 * arrays take each time that they grow, takes longer than all that is done with it.
 */
export class NumberList {
  length = 0;
  /** The first `length` entries are the list. Integers are exact, too. */
  values = new Float64Array(firstRoom);

  clear(): void {
    this.length = 0;
    if (this.values.length > maxRoom) this.values = new Float64Array(firstRoom);
  }

  /** Returns the new length. */
  push(value: number): number {
    if (this.length === this.values.length) {
      const more = new Float64Array(2 * this.length);
      more.set(this.values);
      this.values = more;
    }
    this.values[this.length] = value;
    return ++this.length;
  }

  copyFloats(arrays = briefArrays): Float64Array {
    const { values } = this;
    const copy = arrays.createFloats(this.length);
    for (let i = 0; i < copy.length; i++) copy[i] = values[i];
    return copy;
  }

  copyIndices(arrays = briefArrays): Uint32Array {
    const { values } = this;
    const copy = arrays.createIndices(this.length);
    for (let i = 0; i < copy.length; i++) copy[i] = values[i];
    return copy;
  }

  copyBytes(arrays = briefArrays): Uint8Array {
    const { values } = this;
    const copy = arrays.createBytes(this.length);
    for (let i = 0; i < copy.length; i++) copy[i] = values[i];
    return copy;
  }
}
