import { getUserLocale } from "./userLocale.ts";

/** How a date is written; the user's way when absent. */
export interface DateFormatOptions {
  readonly locales?: string | readonly string[];
  readonly options?: Intl.DateTimeFormatOptions;
}

/** @param offset east of UTC, in minutes: 0 writes the time in UTC. Without it, the time is the local one. */
export function toDateString(date: Date, offset?: number, format?: DateFormatOptions): string {
  return shift(date, offset).toLocaleDateString(toLocales(format), format?.options);
}

/** @param offset as in `toDateString` */
export function toTimeString(date: Date, offset?: number, format?: DateFormatOptions): string {
  return shift(date, offset).toLocaleTimeString(toLocales(format), format?.options);
}

/** Returns a date whose local fields are those that a clock shows `offset` minutes east of UTC. */
export function adjustDateToTimezone(date: Date, offset: number): Date {
  const shifted = new Date(date.getTime() + (offset + date.getTimezoneOffset()) * 60_000);
  // Another offset may hold at the new moment, after a change to or from summer time.
  const difference = shifted.getTimezoneOffset() - date.getTimezoneOffset();
  return difference === 0 ? shifted : new Date(shifted.getTime() + difference * 60_000);
}

function shift(date: Date, offset: number | undefined): Date {
  return offset === undefined ? date : adjustDateToTimezone(date, offset);
}

function toLocales(format: DateFormatOptions | undefined): string | string[] | undefined {
  const locales = format?.locales;
  return locales === undefined || typeof locales === "string" ? (locales ?? getUserLocale()) : [...locales];
}
