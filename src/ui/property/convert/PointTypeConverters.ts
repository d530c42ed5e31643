/*
 * Writes, reads and orders points of two or three coordinates. The base class does the work on
 * texts and lengths and leaves the writing and reading of a coordinate to the converter of another
 * type. Subclasses decide in constructPoint what counts as a point, and all ways into the base
 * class end there.
 */
import type { PointValue, RawValue } from "#frontend/property/PropertyValue.ts";
import { findConverter } from "./converters.ts";
import { type PendingText, TypeConverter } from "./TypeConverter.ts";

type Point = { readonly x: number; readonly y: number; readonly z?: number };

/** Points, shown as "1.0, 2.0". They are ordered by their distance from the origin. */
export abstract class BasePointTypeConverter extends TypeConverter {
  private readonly componentTypeName: string;

  /** @param componentTypeName the type whose converter writes and reads a coordinate */
  constructor(componentTypeName = "double") {
    super();
    this.componentTypeName = componentTypeName;
  }

  /** Returns nothing for anything that isn't a point. */
  abstract constructPoint(value: PointValue): Point | undefined;

  override convertToString(value?: RawValue): PendingText {
    const point = this.toPoint(value);
    if (!point) return "";
    // Coordinates are written in the order of the object's properties. A component's converter may
    // return a promise, and then the whole text becomes one too.
    const texts = Object.values(point).map((coordinate) => this.component.convertToString(coordinate));
    return texts.every((text) => typeof text === "string")
      ? texts.join(", ")
      : Promise.all(texts).then((written) => written.join(", "));
  }

  override convertFromString(text: string): Point | undefined {
    // "(1,5; 2)" loses its parentheses, is split at the semicolon into "1,5" and " 2", and gives
    // 1.5 and 2.
    const coordinates = text
      .replace(/^\s*\(|\)\s*$/g, "")
      // In "1,5; 2,5" the commas belong to the numbers.
      .split(text.includes(";") ? ";" : ",")
      .map((part) => this.component.convertFromString(part));
    // One unreadable coordinate spoils the whole point. The number of coordinates is checked by
    // constructPoint, so "1, 2, 3" is no 2D point.
    return coordinates.every((coordinate) => typeof coordinate === "number")
      ? this.constructPoint(coordinates)
      : undefined;
  }

  /**
   * What isn't a point has length 0 here, and so is equal to the origin.
   */
  override sortCompare(first: RawValue | undefined, second: RawValue | undefined): number {
    const getLength = (value: RawValue | undefined) => {
      const point = this.toPoint(value);
      return point ? (this.getVectorLength(point) ?? 0) : 0;
    };
    return getLength(first) - getLength(second);
  }

  getVectorLength(value: PointValue): number | undefined {
    const point = this.constructPoint(value);
    return point && Math.hypot(point.x, point.y, point.z ?? 0);
  }

  /**
   * Looked up at each use, not in the constructor: the standard point converters are made before
   * "double" is registered, and would otherwise keep the fallback. A converter registered later
   * also takes effect at once.
   */
  private get component(): TypeConverter {
    return findConverter(this.componentTypeName);
  }

  /**
   * Objects without an x, such as dates, are sorted out here, before constructPoint would take
   * them for lists of coordinates.
   */
  private toPoint(value: RawValue | undefined): Point | undefined {
    if (typeof value !== "object" || value === null) return undefined;
    return Array.isArray(value) || "x" in value ? this.constructPoint(value as PointValue) : undefined;
  }
}

export class Point2dTypeConverter extends BasePointTypeConverter {
  override constructPoint(value: PointValue): Point | undefined {
    // Returns the given object itself, not a copy.
    if ("x" in value) return value;
    const numbers = readCoordinates(value, 2);
    return numbers && { x: numbers[0], y: numbers[1] };
  }
}

export class Point3dTypeConverter extends BasePointTypeConverter {
  override constructPoint(value: PointValue): Point | undefined {
    // A missing z becomes 0, in a copy that leaves the given value alone: { x: 1, y: 2 } is
    // written as "1.0, 2.0, 0.0".
    if ("x" in value) return { ...value, z: value.z || 0 };
    const numbers = readCoordinates(value, 3);
    return numbers && { x: numbers[0], y: numbers[1], z: numbers[2] };
  }
}

/**
 * Takes numbers or their texts, but exactly as many as asked for. An empty text counts as missing,
 * since Number("") would be 0.
 */
function readCoordinates(values: readonly number[] | readonly string[], count: number): number[] | undefined {
  const numbers = values.map((value) => (value === "" ? Number.NaN : Number(value)));
  return numbers.length === count && !numbers.some(Number.isNaN) ? numbers : undefined;
}
