/*
 * Holds one typed value, reads and writes it as little-endian bytes, and compares, copies and
 * prints it. The type decides which of four fields counts; the others may hold leftovers and are
 * passed over when values are compared, copied or printed. An object can be reused, since reading
 * from a stream or copying into it gives it a new type along with the value. Setters and getters
 * go straight to their fields and leave the type alone, so callers have to use those that fit it.
 */
import type { InStream, OutStream } from "#pointcloud/base/ABufferInStream.ts";
import { ALong } from "#pointcloud/base/ALong.ts";
import { ASystem } from "#pointcloud/base/ASystem.ts";
import { LittleEndian } from "#pointcloud/base/LittleEndian.ts";
import { AttributeTypes } from "./AttributeTypes.ts";

const { TYPE_BOOLEAN, TYPE_INT1, TYPE_INT2, TYPE_INT4, TYPE_INT8, TYPE_FLOAT4, TYPE_FLOAT8, TYPE_COLOR } =
  AttributeTypes;

/** Returns red, green and blue as text. Colours have red in their lowest byte. */
export const colorToString = (color: number): string => `${color & 255},${(color >> 8) & 255},${(color >> 16) & 255}`;

/** A value of an attribute, with its type. Integers are signed. */
export class AttributeValue {
  private type: number;
  /** Booleans, colours and integers of up to four bytes. */
  private integer = 0;
  /**
   * Integers of eight bytes need their own class, as a plain number is exact only up to 53 bits.
   */
  private long = ALong.ZERO;
  private float = 0;
  private double = 0;

  /**
   * All fields begin at zero, so the type alone makes a complete default value.
   */
  private constructor(type: number) {
    this.type = type;
  }

  static createBoolean(value: boolean): AttributeValue {
    const created = new AttributeValue(TYPE_BOOLEAN);
    created.setBoolean(value);
    return created;
  }

  static createInt1 = (value: number): AttributeValue => AttributeValue.createInteger(TYPE_INT1, value);
  static createInt2 = (value: number): AttributeValue => AttributeValue.createInteger(TYPE_INT2, value);
  static createInt4 = (value: number): AttributeValue => AttributeValue.createInteger(TYPE_INT4, value);
  static createColor = (value: number): AttributeValue => AttributeValue.createInteger(TYPE_COLOR, value);

  /**
   * Stores the number as it is, without narrowing it: 200 as int1 stays 200, whereas the same byte
   * read from a stream gives -56.
   */
  private static createInteger(type: number, value: number): AttributeValue {
    const created = new AttributeValue(type);
    created.integer = value;
    return created;
  }

  static createInt8(value: ALong): AttributeValue {
    const created = new AttributeValue(TYPE_INT8);
    created.long = value;
    return created;
  }

  static createFloat4(value: number): AttributeValue {
    const created = new AttributeValue(TYPE_FLOAT4);
    // Goes through the setter for its rounding.
    created.setFloat4(value);
    return created;
  }

  static createFloat8(value: number): AttributeValue {
    const created = new AttributeValue(TYPE_FLOAT8);
    created.double = value;
    return created;
  }

  /** Returns false or 0. */
  static createDefault(type: number): AttributeValue {
    // Codes without a size, such as 0 or 9, have no field to hold a value and are caught here.
    ASystem.assertNot(AttributeTypes.getBitSize(type) === 0, `Cannot create attribute value of type ${type}`);
    return new AttributeValue(type);
  }

  getType(): number {
    return this.type;
  }

  getBoolean(): boolean {
    return this.integer !== 0;
  }

  getBooleanAsInt(): number {
    return this.integer === 0 ? 0 : 1;
  }

  /**
   * The small integers share one field with booleans and colours, and the type isn't checked: on a
   * float value this gives 0 or a leftover.
   */
  getInt1(): number {
    return this.integer;
  }

  getInt2(): number {
    return this.integer;
  }

  getInt4(): number {
    return this.integer;
  }

  getInt8(): ALong {
    return this.long;
  }

  getFloat4(): number {
    return this.float;
  }

  getFloat8(): number {
    return this.double;
  }

  getColor(): number {
    return this.integer;
  }

  setBoolean(value: boolean): void {
    this.integer = value ? 1 : 0;
  }

  setInt1(value: number): void {
    this.integer = value;
  }

  setInt2(value: number): void {
    this.integer = value;
  }

  setInt4(value: number): void {
    this.integer = value;
  }

  setInt8(value: ALong): void {
    this.long = value;
  }

  setFloat4(value: number): void {
    // Rounds to what four bytes can hold, so 0.1 becomes 0.10000000149011612. Without it, a value
    // set here could differ in `same` from the one read back.
    this.float = Math.fround(value);
  }

  setFloat8(value: number): void {
    this.double = value;
  }

  setColor(value: number): void {
    this.integer = value;
  }

  /**
   * Values of different types are never the same, so 5 as int1 isn't 5 as int2. Floats are
   * compared with ===, hence NaN differs even from itself.
   */
  same(other: AttributeValue): boolean {
    if (this.type !== other.type) return false;
    if (this.type === TYPE_INT8) return this.long.same(other.long);
    if (this.type === TYPE_FLOAT4) return this.float === other.float;
    if (this.type === TYPE_FLOAT8) return this.double === other.double;
    return this.integer === other.integer;
  }

  /** Gives the other this type and value. */
  copyTo(other: AttributeValue): void {
    other.type = this.type;
    // Only the field in use is handed over; what the other object has in the rest stays there,
    // unused under the new type.
    if (this.type === TYPE_INT8) other.long = this.long;
    else if (this.type === TYPE_FLOAT4) other.float = this.float;
    else if (this.type === TYPE_FLOAT8) other.double = this.double;
    else other.integer = this.integer;
  }

  /**
   * Makes new objects, so setting a value in the copy leaves the source as it was.
   */
  static copyList(values: readonly AttributeValue[]): AttributeValue[] {
    return values.map((value) => {
      const copy = new AttributeValue(value.type);
      value.copyTo(copy);
      return copy;
    });
  }

  asString(): string {
    switch (this.type) {
      case TYPE_BOOLEAN:
        return String(this.getBoolean());
      case TYPE_INT8:
        return this.long.toString();
      case TYPE_FLOAT4:
        return String(this.float);
      case TYPE_FLOAT8:
        return String(this.double);
      case TYPE_COLOR:
        return colorToString(this.integer);
      default:
        return String(this.integer);
    }
  }

  /**
   * Lets a value stand directly in a template string, as in the log lines of `CloudPoint`.
   */
  toString(): string {
    return this.asString();
  }

  static readFromStreamTo(stream: InStream, type: number, value: AttributeValue): void {
    ASystem.assertNot(AttributeTypes.getBitSize(type) === 0, `Cannot read attribute value type ${type}`);
    value.type = type;
    // For the small integers, shifting up and down again spreads the sign bit: byte 200 becomes
    // -56 and the short 65535 becomes -1. The last branch is left for colours, which take three
    // bytes.
    if (type === TYPE_BOOLEAN) value.setBoolean(LittleEndian.readStreamByte(stream) !== 0);
    else if (type === TYPE_INT1) value.integer = (LittleEndian.readStreamByte(stream) << 24) >> 24;
    else if (type === TYPE_INT2) value.integer = (LittleEndian.readStreamShort(stream) << 16) >> 16;
    else if (type === TYPE_INT4) value.integer = LittleEndian.readStreamInteger(stream);
    else if (type === TYPE_INT8) value.long = LittleEndian.readStreamLong(stream);
    else if (type === TYPE_FLOAT4) value.float = LittleEndian.readStreamFloat(stream);
    else if (type === TYPE_FLOAT8) value.double = LittleEndian.readStreamDouble(stream);
    else value.integer = LittleEndian.readStreamInteger3(stream);
  }

  /**
   * The given type, not the value's own, decides the field and the number of bytes. The two have
   * to match: a float8 value written as int4 would give its integer field, not its number.
   */
  static writeToStream(stream: OutStream, type: number, value: AttributeValue): void {
    ASystem.assertNot(AttributeTypes.getBitSize(type) === 0, `Cannot write attribute value type ${type}`);
    // A boolean takes a whole byte here, unlike in the block of a tile, where eight share one.
    if (type === TYPE_BOOLEAN) LittleEndian.writeStreamByte(stream, value.getBooleanAsInt());
    else if (type === TYPE_INT1) LittleEndian.writeStreamByte(stream, value.integer);
    else if (type === TYPE_INT2) LittleEndian.writeStreamShort(stream, value.integer);
    else if (type === TYPE_INT4) LittleEndian.writeStreamInteger(stream, value.integer);
    else if (type === TYPE_INT8) LittleEndian.writeStreamLong(stream, value.long);
    else if (type === TYPE_FLOAT4) LittleEndian.writeStreamFloat(stream, value.float);
    else if (type === TYPE_FLOAT8) LittleEndian.writeStreamDouble(stream, value.double);
    else LittleEndian.writeStreamInteger3(stream, value.integer);
  }
}
