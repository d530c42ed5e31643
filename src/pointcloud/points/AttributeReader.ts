import { ABufferInStream } from "#pointcloud/base/ABufferInStream.ts";
import { AttributeTypes } from "./AttributeTypes.ts";
import { AttributeValue } from "./AttributeValue.ts";
import type { PointAttribute } from "./PointAttribute.ts";

/** Reads the values of one attribute, which stand together in each tile. */
export class AttributeReader {
  private readonly attribute: PointAttribute;

  constructor(attribute: PointAttribute) {
    this.attribute = attribute;
  }

  getAttribute(): PointAttribute {
    return this.attribute;
  }

  /** Returns how many bytes the values of a tile take. */
  getBlockSize(pointCount: number): number {
    return AttributeTypes.getByteSize(this.attribute.type, pointCount);
  }

  /** Reads the value of one point into `value`. */
  readValue(block: Uint8Array, index: number, value: AttributeValue): void {
    const { type } = this.attribute;
    if (type === AttributeTypes.TYPE_BOOLEAN) {
      AttributeValue.createBoolean(((block[index >> 3] >> (index & 7)) & 1) !== 0).copyTo(value);
      return;
    }
    const size = AttributeTypes.getByteSize(type, 1);
    AttributeValue.readFromStreamTo(new ABufferInStream(block, index * size, size), type, value);
  }
}
