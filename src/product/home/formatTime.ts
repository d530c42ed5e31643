/*
 * Counts calendar days, not hours, and picks the form by them: day and time, day alone, or a date.
 */
import { getTextLocale } from "#ui/kit/foundation/textLocale.ts";
import { text } from "./texts.ts";

/** Says when something was changed, shorter the closer it is: "today, 9:12". */
export function formatTime(time: string, now = new Date()): string {
  const date = new Date(time);
  // Days with a clock change have 23 or 25 hours; rounding makes 23 / 24 = 0.96 a full 1.
  const days = Math.round((startOfDay(now) - startOfDay(date)) / 86_400_000);
  if (days === 0 || days === 1) {
    const day = new Intl.RelativeTimeFormat(getTextLocale(), { numeric: "auto" }).format(-days, "day");
    const hour = new Intl.DateTimeFormat(getTextLocale(), { hour: "numeric", minute: "2-digit" }).format(date);
    return days === 0 ? text("time.today", { day, time: hour }) : day;
  }
  const isThisYear = date.getFullYear() === now.getFullYear();
  // Intl leaves out a year that is undefined.
  const format = { day: "numeric", month: "short", year: isThisYear ? undefined : "numeric" } as const;
  return new Intl.DateTimeFormat(getTextLocale(), format).format(date);
}

function startOfDay(date: Date): number {
  return new Date(date.getFullYear(), date.getMonth(), date.getDate()).getTime();
}
