/*
 * Holds the position, standard values and further attributes of one point, and can copy or log
 * them. Attributes and their values are two lists matched by index, so they have to be set
 * together.
 */
import { Logger } from "#core/logging/Logger.ts";
import { AttributeValue, colorToString } from "./AttributeValue.ts";
import type { PointAttribute } from "./PointAttribute.ts";

/** A point with all that is known of it. */
export class CloudPoint {
  index = 0;
  x = 0;
  y = 0;
  z = 0;
  color = 0;
  intensity = 0;
  weight = 0;
  selected = false;
  attributes: readonly PointAttribute[] | undefined;
  /** One value for each attribute. */
  values: AttributeValue[] | undefined;

  static createWithAttributes(attributes: readonly PointAttribute[] | undefined): CloudPoint {
    const point = new CloudPoint();
    point.attributes = attributes;
    // Each value starts as 0 or false with the type of its attribute. Without attributes there is
    // no list at all.
    point.values = attributes?.map(({ type }) => AttributeValue.createDefault(type));
    return point;
  }

  copyTo(other: CloudPoint): void {
    const { index, x, y, z, color, intensity, weight, selected, attributes, values } = this;
    // The list of attributes is shared, while the values are copied one by one below, so that
    // setting a value in one point doesn't change the other.
    Object.assign(other, { index, x, y, z, color, intensity, weight, selected, attributes });
    other.values = values && AttributeValue.copyList(values);
  }

  /** Writes the point into the log. */
  print(): void {
    const attributes = this.attributes?.map(({ name }, i) => `Attribute '${name}': ${this.values?.[i]}`) ?? [];
    for (const line of [
      `Index: ${this.index}`,
      `Position: ${this.x},${this.y},${this.z}`,
      `Color: ${colorToString(this.color)}`,
      `Intensity: ${this.intensity}`,
      `Weight: ${this.weight}`,
      `Selected? ${this.selected}`,
      ...attributes,
    ])
      Logger.logInfo("pointcloud.CloudPoint", line);
  }
}
