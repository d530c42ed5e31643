import { ALong } from "#pointcloud/base/ALong.ts";

const names = ["none", "boolean", "int1", "int2", "int4", "int8", "float4", "float8", "color"];
const bits = [0, 1, 8, 16, 32, 64, 32, 64, 24];

/** The kinds of an attribute's values, by their codes in files. */
export const AttributeTypes = {
  TYPE_BOOLEAN: 1,
  TYPE_INT1: 2,
  TYPE_INT2: 3,
  TYPE_INT4: 4,
  TYPE_INT8: 5,
  TYPE_FLOAT4: 6,
  TYPE_FLOAT8: 7,
  TYPE_COLOR: 8,

  /** Returns the code itself for an unknown one. */
  getTypeName: (type: number): string => (type <= 0 ? "none" : (names[type] ?? String(type))),

  /** Returns 0 for an unknown code. */
  getBitSize: (type: number): number => bits[type] ?? 0,

  /** Returns how many bytes a block of values takes. Eight booleans share a byte. */
  getByteSize: (type: number, count: number): number =>
    count <= 0 ? 0 : Math.ceil((count * AttributeTypes.getBitSize(type)) / 8),

  getByteSizeForCount: (type: number, count: ALong): ALong => {
    const size = AttributeTypes.getBitSize(type);
    if (!count.isPositive() || size === 0) return ALong.ZERO;
    return size === 1 ? count.subInt(1).divInt(8).addInt(1) : count.mulInt(size / 8);
  },
} as const;
