/*
 * Writes, reads and orders real and whole numbers. Texts go through readNumber in both directions,
 * so a unit after the number is accepted, and the base class gives both converters one order.
 */
import type { RawValue } from "#frontend/property/PropertyValue.ts";
import { readNumber } from "./readNumber.ts";
import { TypeConverter } from "./TypeConverter.ts";

/** Numbers, which can be compared. */
export abstract class NumericTypeConverterBase extends TypeConverter {
  override get isLessGreaterType(): boolean {
    return true;
  }

  /**
   * Two missing values give -Infinity minus -Infinity, which is NaN; the last step makes them
   * equal.
   */
  override sortCompare(first: RawValue | undefined, second: RawValue | undefined): number {
    // What is missing comes first.
    return Number(first ?? -Infinity) - Number(second ?? -Infinity) || 0;
  }
}

/** Real numbers, shown with one or two decimals. */
export class FloatTypeConverter extends NumericTypeConverterBase {
  override convertToString(value?: RawValue): string {
    if (value === undefined || value === null) return "";
    // Halves round up: 0.125 becomes "0.13", but -0.125 becomes "-0.12". 3 gets its ".0" below,
    // while 1e+21 stays as it is.
    const rounded = String(Math.round(toNumber(value) * 100) / 100);
    return /[.e]/.test(rounded) ? rounded : `${rounded}.0`;
  }

  override convertFromString(text: string): number | undefined {
    return readNumber(text);
  }
}

export class IntTypeConverter extends NumericTypeConverterBase {
  override convertToString(value?: RawValue): string {
    if (value === undefined || value === null) return "";
    // Texts are cut, numbers are rounded: "2.7" gives 2, and 2.5 gives 3.
    const number = typeof value === "string" ? Math.trunc(toNumber(value)) : Math.round(toNumber(value));
    // Without the sign of a zero.
    return String(number + 0);
  }

  override convertFromString(text: string): number | undefined {
    const number = readNumber(text);
    // "-0.4" is cut to -0, and adding 0 makes that 0.
    return number === undefined ? undefined : Math.trunc(number) + 0;
  }
}

/** Anything that isn't a number counts as 0. */
function toNumber(value: RawValue): number {
  return typeof value === "string" ? (readNumber(value) ?? 0) : Number(value) || 0;
}
