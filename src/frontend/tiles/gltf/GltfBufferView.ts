import { type GltfAccessor, GltfDataType } from "./gltfSchema.ts";

/** Numbers of any type that data of a document can have. */
export type GltfNumbers = Int8Array | Uint8Array | Int16Array | Uint16Array | Uint32Array | Float32Array;

/** The data of an accessor as it lies in its buffer. */
export class GltfBufferView {
  readonly data: Uint8Array<ArrayBuffer>;
  /** How many elements there are. */
  readonly count: number;
  readonly type: GltfDataType;
  readonly accessor: GltfAccessor;
  /** From one element to the next, in numbers of `type`. */
  readonly stride: number;

  constructor(
    data: Uint8Array<ArrayBuffer>,
    count: number,
    type: GltfDataType,
    accessor: GltfAccessor,
    stride: number,
  ) {
    this.data = data;
    this.count = count;
    this.type = type;
    this.accessor = accessor;
    this.stride = stride;
  }

  get byteLength(): number {
    return this.data.byteLength;
  }

  /** Returns the numbers in an array of the type wanted; `undefined` if they don't fit into it. */
  toBufferData(type: GltfDataType): { readonly buffer: GltfNumbers; readonly count: number } | undefined {
    const source = createArray(this.type, this.data);
    if (!source) return undefined;
    const { count } = this;
    if (type === this.type) return { buffer: source, count };
    if (type === GltfDataType.Float) return { buffer: Float32Array.from(source), count };
    const isWhole = this.type !== GltfDataType.Float;
    const isUnsigned = this.type === GltfDataType.UnsignedByte || this.type === GltfDataType.UnsignedShort;
    if (type === GltfDataType.UInt32 && isUnsigned) return { buffer: Uint32Array.from(source), count };
    if (type === GltfDataType.UnsignedShort && isWhole && this.type === GltfDataType.UnsignedByte) {
      return { buffer: Uint16Array.from(source), count };
    }
    return undefined;
  }
}

const arrayTypes = new Map<GltfDataType, new (buffer: ArrayBuffer, offset: number, length: number) => GltfNumbers>([
  [GltfDataType.SignedByte, Int8Array],
  [GltfDataType.UnsignedByte, Uint8Array],
  [GltfDataType.SignedShort, Int16Array],
  [GltfDataType.UnsignedShort, Uint16Array],
  [GltfDataType.UInt32, Uint32Array],
  [GltfDataType.Float, Float32Array],
]);

export function getBytesPerNumber(type: GltfDataType): number {
  switch (type) {
    case GltfDataType.SignedByte:
    case GltfDataType.UnsignedByte:
      return 1;
    case GltfDataType.SignedShort:
    case GltfDataType.UnsignedShort:
      return 2;
    default:
      return 4;
  }
}

function createArray(type: GltfDataType, bytes: Uint8Array<ArrayBuffer>): GltfNumbers | undefined {
  const size = getBytesPerNumber(type);
  const ArrayType = arrayTypes.get(type);
  // Typed arrays can only begin at a multiple of their size.
  const aligned = bytes.byteOffset % size === 0 ? bytes : bytes.slice();
  return ArrayType && new ArrayType(aligned.buffer, aligned.byteOffset, Math.floor(aligned.byteLength / size));
}
