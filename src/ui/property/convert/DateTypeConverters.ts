import type { RawValue } from "#frontend/property/PropertyValue.ts";
import { keepForLocale } from "#ui/property/text/userLocale.ts";
import { TypeConverter } from "./TypeConverter.ts";

/** Dates, or their ISO texts. */
export class DateTimeTypeConverter extends TypeConverter {
  private readonly withTime: boolean;

  constructor(withTime = true) {
    super();
    this.withTime = withTime;
  }

  override convertToString(value?: RawValue): string {
    const date = toDate(value);
    if (!date) return value === undefined || value === null ? "" : String(value);
    return this.withTime && !isDay(date) ? formatDateTime(date) : formatDay(date);
  }

  override convertFromString(text: string): Date | undefined {
    return toDate(text);
  }

  override sortCompare(first: RawValue | undefined, second: RawValue | undefined): number {
    return (toDate(first)?.getTime() ?? -Infinity) - (toDate(second)?.getTime() ?? -Infinity) || 0;
  }

  override get isLessGreaterType(): boolean {
    return true;
  }
}

/** Reads a date or an ISO text. Other texts name another day in another country. */
export function toDate(value: RawValue | undefined): Date | undefined {
  if (typeof value === "string" && !/^\s*\d{4}-\d\d(?:-\d\d)?(?:[T ]|\s*$)/.test(value)) return undefined;
  const date = value instanceof Date ? value : typeof value === "string" ? new Date(value) : undefined;
  return date && !Number.isNaN(date.getTime()) ? date : undefined;
}

/** A day without a time is stored as its first moment in UTC. */
export function isDay(date: Date): boolean {
  return date.getTime() % 86_400_000 === 0;
}

/** Writes a date without its time, for people. */
export function formatDay(date: Date): string {
  const { utc, local } = getFormats().days;
  return format(date, isDay(date) ? utc : local);
}

/** Writes a date and its time, for people. */
export function formatDateTime(date: Date): string {
  return format(date, getFormats().times);
}

/** Formats throw for dates that are none. */
const format = (date: Date, { format: write }: Intl.DateTimeFormat) =>
  Number.isNaN(date.getTime()) ? String(date) : write(date);

const getFormats = keepForLocale((locale) => ({
  days: {
    utc: new Intl.DateTimeFormat(locale, { dateStyle: "medium", timeZone: "UTC" }),
    local: new Intl.DateTimeFormat(locale, { dateStyle: "medium" }),
  },
  times: new Intl.DateTimeFormat(locale, { dateStyle: "medium", timeStyle: "short" }),
}));
