type UintArray = Uint8Array<ArrayBuffer> | Uint16Array<ArrayBuffer> | Uint32Array<ArrayBuffer>;

export interface TypedArrayBuilderOptions {
  /** How many elements fit before the first growth. */
  readonly initialCapacity?: number;
  /** How many times larger the storage gets when it is full; at least 1. */
  readonly growthFactor?: number;
}

/** A typed array that grows as elements are added. */
abstract class TypedArrayBuilder<T extends UintArray> {
  protected storage: T;
  private readonly create: (length: number) => T;
  private readonly growthFactor: number;
  private used = 0;

  protected constructor(create: (length: number) => T, options: TypedArrayBuilderOptions = {}) {
    this.create = create;
    this.growthFactor = Math.max(1, options.growthFactor ?? 1.5);
    this.storage = create(options.initialCapacity ?? 0);
  }

  /** How many elements there are. */
  get length(): number {
    return this.used;
  }

  /** How many elements fit before the storage must grow. */
  get capacity(): number {
    return this.storage.length;
  }

  push(value: number): void {
    if (this.used === this.storage.length) this.ensureCapacity(this.used + 1);
    this.storage[this.used++] = value;
  }

  append(values: T): void {
    const end = this.used + values.length;
    this.ensureCapacity(end);
    this.storage.set(values, this.used);
    this.used = end;
  }

  /** Makes room for at least `capacity` elements in all. */
  ensureCapacity(capacity: number): void {
    if (capacity <= this.storage.length) return;
    const larger = this.create(Math.max(capacity, Math.ceil(this.storage.length * this.growthFactor), 16));
    larger.set(this.storage);
    this.storage = larger;
  }

  /** The elements, and the unused capacity on request: a view of the storage, which holds until the next growth. */
  toTypedArray(includeUnusedCapacity = false): T {
    return (includeUnusedCapacity ? this.storage : this.storage.subarray(0, this.used)) as T;
  }
}

export class Uint8ArrayBuilder extends TypedArrayBuilder<Uint8Array<ArrayBuffer>> {
  constructor(options?: TypedArrayBuilderOptions) {
    super((length) => new Uint8Array(length), options);
  }
}

export class Uint32ArrayBuilder extends TypedArrayBuilder<Uint32Array<ArrayBuffer>> {
  constructor(options?: TypedArrayBuilderOptions) {
    super((length) => new Uint32Array(length), options);
  }

  /** The bytes of `toTypedArray`, without copying them. */
  toUint8Array(includeUnusedCapacity = false): Uint8Array<ArrayBuffer> {
    const elements = this.toTypedArray(includeUnusedCapacity);
    return new Uint8Array(elements.buffer, 0, elements.byteLength);
  }
}
