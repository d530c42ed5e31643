import { ASystem } from "#pointcloud/base/ASystem.ts";
import { AttributeTypes } from "./AttributeTypes.ts";
import { AttributeValue } from "./AttributeValue.ts";

/** Says what the points of a cloud have besides their place. */
export class PointAttribute {
  readonly name: string;
  readonly description: string;
  readonly type: number;
  readonly defaultValue: AttributeValue;
  minimumValue: AttributeValue | undefined;
  maximumValue: AttributeValue | undefined;
  /** Whether it is the colour, the intensity or the weight that every reader knows. */
  isStandard = false;

  /** Throws if the default value is of another type. */
  constructor(name: string, description: string, type: number, defaultValue?: AttributeValue) {
    this.name = name;
    this.description = description;
    this.type = type;
    this.defaultValue = defaultValue ?? AttributeValue.createDefault(type);
    const matches = this.defaultValue.getType() === type;
    ASystem.assert0(matches, `Default value ${this.defaultValue} does not match attribute type ${type}`);
  }

  static getTypeName = AttributeTypes.getTypeName;
  static getBitSize = AttributeTypes.getBitSize;
  static getByteSize = AttributeTypes.getByteSize;
  static getByteSizeForCount = AttributeTypes.getByteSizeForCount;
}
