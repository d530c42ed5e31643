/*
 * Writes, reads and orders ids, and the instances that navigation properties point to. Both
 * converters order by compareIds, which works on texts because ids have 64 bits and a JavaScript
 * number is exact for 53 of them.
 */
import { Id64, type Id64String } from "#core/ids/Id64.ts";
import type { PropertyDescription } from "#frontend/property/PropertyDescription.ts";
import type { RawValue } from "#frontend/property/PropertyValue.ts";
import { TypeConverter } from "./TypeConverter.ts";

/** Ids, shown as 0x1A2B. */
export class HexadecimalTypeConverter extends TypeConverter {
  override convertToString(value?: RawValue): string {
    // Drops the first two characters, taken to be "0x", so that the x stays small: "0x1a2b"
    // becomes "0x1A2B".
    return value === undefined || value === null ? "" : `0x${String(value).slice(2).toUpperCase()}`;
  }

  override convertFromString(text: string): Id64String | undefined {
    // The prefix may be left out: "1A" is read as "0x1a". "0x0" is well formed but names nothing,
    // and gives undefined.
    const id = Id64.fromString(text.startsWith("0x") ? text : `0x${text}`);
    return Id64.isValidId64(id) ? id : undefined;
  }

  override sortCompare(first: RawValue | undefined, second: RawValue | undefined): number {
    return compareIds(String(first), String(second));
  }
}

/** Instances that properties lead to. */
export class NavigationPropertyTypeConverter extends TypeConverter {
  override convertPropertyToString(property: PropertyDescription, value?: RawValue): string {
    // The label of the property stands for the instance, whose id would tell people little.
    return value === undefined || value === null ? "" : property.displayLabel;
  }

  override sortCompare(first: RawValue | undefined, second: RawValue | undefined): number {
    return compareIds(getId(first), getId(second));
  }
}

function getId(value: RawValue | undefined): Id64String {
  return typeof value === "object" && "className" in value ? value.id : Id64.invalid;
}

/** Compares ids as numbers. They have no leading zeros, so a longer one is greater. */
export function compareIds(first: string, second: string): number {
  // Length decides first: "0x9" is shorter than "0x10". Equal lengths are compared character by
  // character, which needs the same case on both sides.
  const [a, b] = [Id64.fromString(first), Id64.fromString(second)];
  return a.length - b.length || Number(a > b) - Number(a < b);
}
