import type { RawValue } from "#frontend/property/PropertyValue.ts";
import { UiComponents } from "#ui/property/UiComponents.ts";
import { compareStrings } from "./compareStrings.ts";
import { TypeConverter } from "./TypeConverter.ts";

export class BooleanTypeConverter extends TypeConverter {
  override convertToString(value?: RawValue): string {
    if (value === undefined || value === null) return "";
    return UiComponents.getText(isTrue(value) ? "general.true" : "general.false");
  }

  override convertFromString(text: string): boolean {
    return compareStrings(text.trim(), UiComponents.getText("general.true"), true) === 0;
  }

  /** False comes first. */
  override sortCompare(first: RawValue | undefined, second: RawValue | undefined): number {
    return Number(isTrue(first)) - Number(isTrue(second));
  }

  override get isBooleanType(): boolean {
    return true;
  }
}

/** Texts count by what they say: "false" is false, also in the user's language. */
function isTrue(value: RawValue | undefined): boolean {
  if (typeof value !== "string") return Boolean(value);
  const isFalse = ["", "false", UiComponents.getText("general.false")].some(
    (word) => compareStrings(value, word, true) === 0,
  );
  return !isFalse;
}
