/** Little-endian bytes of which no more is read than there is. */
class BoundedBytes {
  readonly bytes: Uint8Array;
  readonly view: DataView;
  private budget: number;

  constructor(bytes: Uint8Array) {
    // Subclasses such as Node's `Buffer` don't copy when they are sliced.
    this.bytes = new Uint8Array(bytes.buffer, bytes.byteOffset, bytes.byteLength);
    this.view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
    // Nothing is stored twice. What goes beyond this is bytes that refer to the same data again and again.
    this.budget = bytes.byteLength;
  }

  /** Refuses bytes that aren't there. */
  check(start: number, size: number): void {
    if (start + size > this.bytes.byteLength || start < 0) this.fail(start, `${size} bytes are missing`);
  }

  /** Like `check`, for the data of a table or a vector. Counts its size. */
  spend(start: number, size: number): void {
    this.check(start, size);
    this.budget -= size;
    if (this.budget < 0) this.fail(start, "it refers to data that was read before");
  }

  fail(position: number, problem: string): never {
    throw new Error(`Damaged geometry: at byte ${position} of ${this.bytes.byteLength}, ${problem}`);
  }

  int32(position: number): number {
    if (!(position >= 0 && position + 4 <= this.bytes.byteLength)) this.fail(position, "a number is missing");
    return this.view.getInt32(position, true);
  }

  uint16(position: number): number {
    if (!(position >= 0 && position + 2 <= this.bytes.byteLength)) this.fail(position, "a number is missing");
    return this.view.getUint16(position, true);
  }

  /** Where an offset leads. Offsets only go forward, so nothing can contain itself. */
  follow(position: number): number {
    const offset = this.int32(position);
    if (offset <= 0) this.fail(position, "an offset leads nowhere");
    return position + offset;
  }
}

/**
 * A table of FlatBuffers data, whose fields are found by their place in its declaration. Absent fields have a default or
 * give `undefined`. Damaged data throws an error that says where.
 */
export class FlatTable {
  private readonly source: BoundedBytes;
  private readonly position: number;
  private readonly vtable: number;
  private readonly vtableSize: number;

  private constructor(source: BoundedBytes, position: number) {
    source.spend(position, 4);
    this.source = source;
    this.position = position;
    this.vtable = position - source.int32(position);
    this.vtableSize = source.uint16(this.vtable);
  }

  /** The root table of a finished buffer. */
  static getRoot(bytes: Uint8Array): FlatTable {
    const source = new BoundedBytes(bytes);
    return new FlatTable(source, source.follow(0));
  }

  /** Where a field is; 0 when it is absent. */
  private find(field: number): number {
    const entry = 4 + 2 * field;
    const offset = entry + 2 <= this.vtableSize ? this.source.uint16(this.vtable + entry) : 0;
    return offset === 0 ? 0 : this.position + offset;
  }

  has(field: number): boolean {
    return this.find(field) !== 0;
  }

  /** Where the value of a field begins in the buffer; `undefined` when it is absent. */
  getPosition(field: number): number | undefined {
    return this.find(field) || undefined;
  }

  getInt32(field: number): number {
    const position = this.find(field);
    return position === 0 ? 0 : this.source.int32(position);
  }

  getUint8(field: number): number {
    const position = this.find(field);
    if (position === 0) return 0;
    this.source.check(position, 1);
    return this.source.view.getUint8(position);
  }

  /** The two unsigned words of a 64-bit number; both 0 when it is absent. */
  getUint32Pair(field: number): { lower: number; upper: number } {
    const position = this.find(field);
    if (position === 0) return { lower: 0, upper: 0 };
    return { lower: this.source.int32(position) >>> 0, upper: this.source.int32(position + 4) >>> 0 };
  }

  getBoolean(field: number): boolean {
    return this.getUint8(field) !== 0;
  }

  getFloat64(field: number): number {
    return this.getStruct(field, 1)?.[0] ?? 0;
  }

  /** Numbers that are stored in the table itself. */
  getStruct(field: number, count: number): Float64Array | undefined {
    const position = this.find(field);
    return position === 0 ? undefined : this.readFloat64Array(position, count);
  }

  getTable(field: number): FlatTable | undefined {
    const position = this.find(field);
    return position === 0 ? undefined : new FlatTable(this.source, this.source.follow(position));
  }

  /** The start and the length of a vector or text. */
  private findVector(field: number): { start: number; length: number } | undefined {
    const position = this.find(field);
    if (position === 0) return undefined;
    const start = this.source.follow(position);
    const length = this.source.int32(start);
    if (length < 0) this.source.fail(start, "a length is negative");
    return { start: start + 4, length };
  }

  getVectorLength(field: number): number {
    return this.findVector(field)?.length ?? 0;
  }

  getTables(field: number): FlatTable[] {
    const vector = this.findVector(field);
    if (!vector) return [];
    this.source.spend(vector.start, 4 * vector.length);
    const tables: FlatTable[] = [];
    for (let i = 0; i < vector.length; i++) {
      tables.push(new FlatTable(this.source, this.source.follow(vector.start + 4 * i)));
    }
    return tables;
  }

  /** A few numbers as a plain array, which is much faster to make than a packed one. */
  getNumbers(field: number): number[] | undefined {
    const vector = this.findVector(field);
    if (!vector) return undefined;
    const { start, length } = vector;
    this.source.spend(start, 8 * length);
    const numbers: number[] = [];
    for (let i = 0; i < length; i++) numbers.push(this.source.view.getFloat64(start + 8 * i, true));
    return numbers;
  }

  /** A copy. */
  getFloat64Array(field: number): Float64Array | undefined {
    const vector = this.findVector(field);
    return vector && this.readFloat64Array(vector.start, vector.length);
  }

  /** The numbers of structs that lie behind each other, as a copy. @param size how many doubles each has */
  getStructs(field: number, size: number): Float64Array | undefined {
    const vector = this.findVector(field);
    return vector && this.readFloat64Array(vector.start, size * vector.length);
  }

  /** A copy. */
  getUint8Array(field: number): Uint8Array | undefined {
    const vector = this.findVector(field);
    if (!vector) return undefined;
    this.source.spend(vector.start, vector.length);
    return this.source.bytes.slice(vector.start, vector.start + vector.length);
  }

  private readFloat64Array(start: number, count: number): Float64Array {
    this.source.spend(start, 8 * count);
    return new Float64Array(this.source.bytes.slice(start, start + 8 * count).buffer);
  }

  /** A copy. @param size how many numbers each entry has */
  getInt32Array(field: number, size: number = 1): Int32Array | undefined {
    const vector = this.findVector(field);
    if (!vector) return undefined;
    const byteLength = 4 * size * vector.length;
    this.source.spend(vector.start, byteLength);
    return new Int32Array(this.source.bytes.slice(vector.start, vector.start + byteLength).buffer);
  }

  getString(field: number): string | undefined {
    const vector = this.findVector(field);
    if (!vector) return undefined;
    this.source.spend(vector.start, vector.length);
    return new TextDecoder().decode(this.source.bytes.subarray(vector.start, vector.start + vector.length));
  }
}
