import { StandardTypeNames } from "#frontend/property/PropertyDescription.ts";
import { formatDateTime } from "#ui/property/convert/DateTypeConverters.ts";

/** Writes attributes of features for people. */
export abstract class FeatureInfoReader {
  /** To how many decimals numbers are rounded; none unless given. */
  floatPrecision: number | undefined;
  /** Whether dates are written as ISO 8601, in place of what is usual in the user's language. */
  forceDateDisplayValueToIso = false;

  toFixedWithoutPadding(value: number): number {
    return this.floatPrecision === undefined ? value : Number(value.toFixed(this.floatPrecision));
  }

  getDisplayValue(typename: string, value: unknown): string {
    if (value === undefined || value === null) return "";
    if (value instanceof Date) {
      const isIso = typename === StandardTypeNames.DateTime && this.forceDateDisplayValueToIso;
      return isIso ? value.toISOString() : formatDateTime(value);
    }
    return typeof value === "object" ? JSON.stringify(value) : String(value);
  }
}
