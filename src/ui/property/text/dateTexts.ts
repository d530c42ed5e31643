import { getUserLocale } from "./userLocale.ts";

/** How a date is written; the user's way when absent. */
export interface DateFormatOptions {
  readonly locales?: string | readonly string[];
  readonly options?: Intl.DateTimeFormatOptions;
}

/** @param offset east of UTC, in minutes: 0 writes the time in UTC. Without it, the time is the local one. */
export function toDateString(date: Date, offset?: number, format?: DateFormatOptions): string {
  return shift(date, offset).toLocaleDateString(toLocales(format), getOptions(offset, format));
}

/** @param offset as in `toDateString` */
export function toTimeString(date: Date, offset?: number, format?: DateFormatOptions): string {
  return shift(date, offset).toLocaleTimeString(toLocales(format), getOptions(offset, format));
}

/**
 * Returns a date whose local fields are those that a clock shows `offset` minutes east of UTC. Where the local time skips
 * an hour, it is that much later: in Chile, summer days may begin at 1:00.
 */
export function adjustDateToTimezone(date: Date, offset: number): Date {
  const clock = shift(date, offset);
  const local = new Date(0);
  local.setFullYear(clock.getUTCFullYear(), clock.getUTCMonth(), clock.getUTCDate());
  local.setHours(clock.getUTCHours(), clock.getUTCMinutes(), clock.getUTCSeconds(), clock.getUTCMilliseconds());
  return local;
}

/** Returns a date whose fields in UTC are those of the clock. Those of local time lack an hour in spring. */
function shift(date: Date, offset: number | undefined): Date {
  return offset === undefined ? date : new Date(date.getTime() + offset * 60_000);
}

function getOptions(offset: number | undefined, format?: DateFormatOptions): Intl.DateTimeFormatOptions | undefined {
  return offset === undefined ? format?.options : { ...format?.options, timeZone: "UTC" };
}

function toLocales(format: DateFormatOptions | undefined): string | string[] | undefined {
  const locales = format?.locales;
  return locales === undefined || typeof locales === "string" ? (locales ?? getUserLocale()) : [...locales];
}
