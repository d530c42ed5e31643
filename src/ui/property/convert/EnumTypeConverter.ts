/*
 * Shows an enumeration value by the label of its choice and orders values as numbers where it can.
 * Labels belong to the property, so the way to them is convertPropertyToString; convertToString,
 * which gets the value alone, writes the plain value. With choices at hand the text is a promise.
 */
import type { PropertyDescription } from "#frontend/property/PropertyDescription.ts";
import type { RawValue } from "#frontend/property/PropertyValue.ts";
import { type PendingText, TypeConverter } from "./TypeConverter.ts";

/** Enumeration values, shown by the labels of their choices. */
export class EnumTypeConverter extends TypeConverter {
  override convertPropertyToString(property: PropertyDescription, value?: RawValue): PendingText {
    if (value === undefined || value === null) return "";
    return property.enum ? this.findLabel(property.enum.choices, value) : this.convertToString(value);
  }

  private async findLabel(
    choices: NonNullable<PropertyDescription["enum"]>["choices"],
    value: RawValue,
  ): Promise<string> {
    // Awaiting takes a list as well as a promise of one. The text "1" doesn't match a choice of 1.
    const choice = (await choices).find((known) => known.value === value);
    return choice?.label ?? this.convertToString(value);
  }

  /** Compares by value, not by label. */
  override sortCompare(first: RawValue | undefined, second: RawValue | undefined, ignoreCase?: boolean): number {
    const difference = toNumber(first) - toNumber(second);
    return Number.isNaN(difference) ? super.sortCompare(first, second, ignoreCase) : difference;
  }
}

/**
 * Number("") would be 0, so the empty text is ruled out first.
 */
function toNumber(value: RawValue | undefined): number {
  return value === "" || (typeof value !== "number" && typeof value !== "string") ? Number.NaN : Number(value);
}
