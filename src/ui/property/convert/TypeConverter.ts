import type { PropertyDescription } from "#frontend/property/PropertyDescription.ts";
import type { RawValue } from "#frontend/property/PropertyValue.ts";
import { compareStrings } from "./compareStrings.ts";

/** A text that may have to be waited for. */
export type PendingText = string | Promise<string>;

/** Turns the values of a type into what people read, and back. This one serves all types without a converter of their own. */
export class TypeConverter {
  /** A missing value is the empty text. */
  convertToString(value?: RawValue): PendingText {
    return toPlainText(value);
  }

  /** Returns nothing when the text is no value of the type. */
  convertFromString(text: string): RawValue | undefined {
    return text;
  }

  convertPropertyToString(_property: PropertyDescription, value?: RawValue): PendingText {
    return this.convertToString(value);
  }

  sortCompare(first: RawValue | undefined, second: RawValue | undefined, ignoreCase?: boolean): number {
    return compareStrings(toPlainText(first), toPlainText(second), ignoreCase);
  }

  get isBooleanType(): boolean {
    return false;
  }

  /** Whether one value can be less than another. */
  get isLessGreaterType(): boolean {
    return false;
  }

  isLessThan(first: RawValue, second: RawValue): boolean {
    return this.sortCompare(first, second) < 0;
  }

  isLessThanOrEqualTo(first: RawValue, second: RawValue): boolean {
    return this.sortCompare(first, second) <= 0;
  }

  isGreaterThan(first: RawValue, second: RawValue): boolean {
    return this.sortCompare(first, second) > 0;
  }

  isGreaterThanOrEqualTo(first: RawValue, second: RawValue): boolean {
    return this.sortCompare(first, second) >= 0;
  }
}

/** Writes any value, for types that nothing more is known of. */
function toPlainText(value: RawValue | undefined): string {
  if (value === undefined || value === null) return "";
  if (typeof value !== "object") return String(value);
  if (value instanceof Date) return value.toISOString();
  if ("className" in value) return value.id;
  if ("parts" in value) return value.parts.map(({ displayValue }) => displayValue).join(value.separator);
  return Object.values(value).map(toPlainText).join(", ");
}
