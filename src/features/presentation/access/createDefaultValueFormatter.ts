/*
 * Builds a function that turns a typed value into text. It tries boolean, number, date and point
 * in turn; each helper returns `undefined` for a value that is not its own, and the first
 * non-empty text wins. Whatever remains is converted by `String`.
 */
import { assert } from "#core/assert.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { formatDateTime, formatDay } from "#ui/property/convert/DateTypeConverters.ts";
import type { ValueFormatter } from "./ConcatenatedValue.ts";
import { PrimitiveValue, type TypedPrimitiveValue } from "./PrimitiveValue.ts";

/** Formats values by the user's locale, without units. */
export function createDefaultValueFormatter(): ValueFormatter {
  const wholeNumbers = new Intl.NumberFormat(undefined, { maximumFractionDigits: 0 });
  const decimals = new Intl.NumberFormat(undefined, { minimumFractionDigits: 2, maximumFractionDigits: 2 });

  // A locale that writes 0 as "0,00" needs another separator, or "(1,00, 2,00)" would be hard to
  // read; it becomes "(1,00; 2,00)".
  const listSeparator = decimals.format(0).includes(",") ? "; " : ", ";

  const formatNumber = ({ value, type }: TypedPrimitiveValue): string | undefined => {
    if (typeof value !== "number") return undefined;
    // `Math.round` takes halves upward: 1234.5 becomes 1235, but -2.5 becomes -2.
    if (type === "Integer" || type === "Long") return wholeNumbers.format(Math.round(value));
    return type === "Double" ? decimals.format(value) : undefined;
  };
  // `format` of `Intl.NumberFormat` is a getter for a bound function, so it can be handed to `map`
  // directly.
  const formatPoint = ({ value }: TypedPrimitiveValue): string | undefined => {
    if (PrimitiveValue.isPoint3d(value))
      return `(${[value.x, value.y, value.z].map(decimals.format).join(listSeparator)})`;
    if (PrimitiveValue.isPoint2d(value)) return `(${[value.x, value.y].map(decimals.format).join(listSeparator)})`;
    return undefined;
  };

  return async (typedValue) => {
    const text =
      formatBoolean(typedValue) || formatNumber(typedValue) || formatDate(typedValue) || formatPoint(typedValue);
    if (text) return text;
    const { value } = typedValue;
    // An object would read "[object Object]", so it fails here instead; null and `undefined` pass
    // and become an empty text.
    assert(typeof value !== "object" || value === null, `No text for ${JSON.stringify(value)}`);
    return String(value ?? "");
  };
}

function formatBoolean({ value, type }: TypedPrimitiveValue): string | undefined {
  if (type !== "Boolean" || value === undefined || value === null) return undefined;
  // Queries return truth values as numbers.
  return AppServices.localization.getLocalizedString(`UiComponents:general.${value ? "true" : "false"}`);
}

function formatDate({ value, type, extendedType }: TypedPrimitiveValue): string | undefined {
  if (type !== "DateTime" || value === undefined || value === null) return undefined;
  const date = typeof value === "number" ? julianToDateTime(value) : new Date(value as string | Date);
  return extendedType === "ShortDate" ? formatDay(date) : formatDateTime(date);
}

const millisecondsPerDay = 24 * 60 * 60 * 1000;
/** The Julian day at which 1970 begins. */
const julianDayOf1970 = 2440587.5;

/** Julian days in doubles are exact to some 40 µs, so the milliseconds are rounded. */
export function julianToDateTime(julianDay: number): Date {
  // For example, 2440588 lies half a day after the start of 1970, which gives 43,200,000 ms, noon
  // on January 1.
  return new Date(Math.round((julianDay - julianDayOf1970) * millisecondsPerDay));
}
