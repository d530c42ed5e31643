/** What takes more has a buffer of its own, in bytes. */
const maxSharedSize = 2 ** 12;
/** Bytes of a common buffer. */
const bufferSize = 2 ** 16;

/**
 * Makes typed arrays, filled with zeros, for bodies of a few triangles. Short ones are parts of common buffers: one with a
 * buffer of its own takes 20 times as long to make. Don't send them to other threads, as all of the buffer would go along.
 */
class ShortArrays {
  private buffer = new ArrayBuffer(bufferSize);
  private used = 0;

  createFloats(length: number): Float64Array<ArrayBuffer> {
    if (8 * length > maxSharedSize) return new Float64Array(length);
    const start = this.reserve(8 * length);
    return new Float64Array(this.buffer, start, length);
  }

  /** Floats of 32 bits. */
  createSingles(length: number): Float32Array<ArrayBuffer> {
    if (4 * length > maxSharedSize) return new Float32Array(length);
    const start = this.reserve(4 * length);
    return new Float32Array(this.buffer, start, length);
  }

  createIndices(length: number): Uint32Array<ArrayBuffer> {
    if (4 * length > maxSharedSize) return new Uint32Array(length);
    const start = this.reserve(4 * length);
    return new Uint32Array(this.buffer, start, length);
  }

  createBytes(length: number): Uint8Array<ArrayBuffer> {
    if (length > maxSharedSize) return new Uint8Array(length);
    const start = this.reserve(length);
    return new Uint8Array(this.buffer, start, length);
  }

  /** Takes less time than `Float64Array.from`, as do the others. */
  copyFloats(values: ArrayLike<number>): Float64Array<ArrayBuffer> {
    const copy = this.createFloats(values.length);
    for (let i = 0; i < values.length; i++) copy[i] = values[i];
    return copy;
  }

  copyIndices(values: ArrayLike<number>): Uint32Array<ArrayBuffer> {
    const copy = this.createIndices(values.length);
    for (let i = 0; i < values.length; i++) copy[i] = values[i];
    return copy;
  }

  copyBytes(values: ArrayLike<number>): Uint8Array<ArrayBuffer> {
    const copy = this.createBytes(values.length);
    for (let i = 0; i < values.length; i++) copy[i] = values[i];
    return copy;
  }

  /** Returns where the bytes begin. */
  private reserve(size: number): number {
    if (this.used + size > bufferSize) {
      this.buffer = new ArrayBuffer(bufferSize);
      this.used = 0;
    }
    const start = this.used;
    this.used += (size + 7) & ~7;
    return start;
  }
}

/** For what is kept with a body. */
export const keptArrays = new ShortArrays();
/** For what is needed for a moment only: its buffers go soon. */
export const briefArrays = new ShortArrays();
