/** Longer arrays don't stay: most meshes have far fewer points and facets. */
const largestKeptLength = 4_000_000;

/** Keeps an array for the next call, as fresh memory takes longer to get than to use. */
export class Scratch<T extends Int32Array | Uint8Array> {
  private array: T;
  private readonly create: (length: number) => T;

  constructor(create: (length: number) => T) {
    this.array = create(0);
    this.create = create;
  }

  /** At least as many zeros. They are the caller's until the next call. */
  take(length: number): T {
    if (length > largestKeptLength) return this.create(length);
    if (this.array.length < length) this.array = this.create(Math.min(2 * length, largestKeptLength));
    else this.array.fill(0, 0, length);
    return this.array;
  }
}
