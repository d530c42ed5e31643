import { isRecord } from "#core/json/isRecord.ts";

/** How texts are shown. */
export interface StringFormatOptions {
  readonly case?: "upper" | "lower";
  readonly prefix?: string;
  readonly suffix?: string;
}

/** How dates and times are shown. */
export interface DateTimeFormatOptions {
  readonly formatOptions?: Intl.DateTimeFormatOptions;
  /** "en-US" unless given. */
  readonly locale?: string;
}

/** How a field shows its value. The options for texts also hold for what was made a text of. */
export interface FieldFormatOptions extends StringFormatOptions {
  readonly dateTime?: DateTimeFormatOptions;
  readonly boolean?: { readonly trueString?: string; readonly falseString?: string };
  /** The full name of the quantity, where the schema says none or another one is meant. */
  readonly kindOfQuantity?: string;
  /** Whose formats are tried first. */
  readonly formatSet?: string;
}

export interface FormatFieldValueArgs {
  readonly value: unknown;
  readonly options: FieldFormatOptions | undefined;
  /** Formats the number of a quantity; `undefined` when it can't. */
  readonly formatMagnitude: (magnitude: number) => string | undefined;
}

/** The text of a property's value; `undefined` for a value that has none. */
export function formatFieldValue({ value, options, formatMagnitude }: FormatFieldValueArgs): string | undefined {
  const format = (single: unknown): string | undefined => {
    switch (typeof single) {
      case "string":
        return single;
      case "number":
        return formatMagnitude(single);
      case "boolean":
        return single ? (options?.boolean?.trueString ?? "true") : (options?.boolean?.falseString ?? "false");
      default:
        return single instanceof Date ? formatDateTime(single, options?.dateTime) : formatPoint(single);
    }
  };
  const formatPoint = (point: unknown): string | undefined => {
    if (!isRecord(point) || typeof point.x !== "number" || typeof point.y !== "number") return undefined;
    const texts = [point.x, point.y, ...(typeof point.z === "number" ? [point.z] : [])].map(formatMagnitude);
    return texts.includes(undefined) ? undefined : `(${texts.join(", ")})`;
  };
  return formatString(format(value), options);
}

export function formatString(text: string | undefined, options?: StringFormatOptions): string | undefined {
  if (text === undefined || !options) return text;
  const { case: letterCase, prefix = "", suffix = "" } = options;
  const cased = letterCase === "upper" ? text.toUpperCase() : letterCase === "lower" ? text.toLowerCase() : text;
  return `${prefix}${cased}${suffix}`;
}

/** `undefined` for anything that isn't a date, and for a locale that isn't known by exactly this name. */
export function formatDateTime(value: unknown, options?: DateTimeFormatOptions): string | undefined {
  if (!(value instanceof Date) || Number.isNaN(value.getTime())) return undefined;
  if (!options?.formatOptions) return value.toString();
  const { formatOptions, locale = "en-US" } = options;
  const known = Intl.DateTimeFormat.supportedLocalesOf([locale], { localeMatcher: "lookup" });
  return known.includes(locale) ? new Intl.DateTimeFormat(locale, formatOptions).format(value) : undefined;
}
