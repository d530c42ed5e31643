export type TimePrecision = "hours" | "minutes" | "seconds";
export type Meridiem = "AM" | "PM";

/** Whether both are the same day of the calendar. */
export function isSameDay(first: Date | undefined, second: Date | undefined): boolean {
  return first !== undefined && second !== undefined && toDay(first) === toDay(second);
}

/** Whether a day lies between two others, which don't count themselves. */
export function isInDateRange(day: Date | undefined, start: Date | undefined, end: Date | undefined): boolean {
  if (!day || !start || !end) return false;
  return toDay(day) > toDay(start) && toDay(day) < toDay(end);
}

function toDay(date: Date): number {
  return new Date(date.getFullYear(), date.getMonth(), date.getDate()).getTime();
}

/** Whether two times agree as far as the precision goes. With a meridiem, hours count from 1 to 12. */
export function isSameTime(
  first: Date | undefined,
  second: Date | undefined,
  precision: TimePrecision,
  meridiem?: Meridiem,
): boolean {
  if (!first || !second) return false;
  const getHours = (date: Date) => (meridiem ? date.getHours() % 12 : date.getHours());
  return (
    getHours(first) === getHours(second) &&
    (precision === "hours" || first.getMinutes() === second.getMinutes()) &&
    (precision !== "seconds" || first.getSeconds() === second.getSeconds())
  );
}

/** Sets what is finer than the precision to 0. */
export function cutToPrecision(date: Date, precision: TimePrecision): Date {
  const cut = new Date(date);
  if (precision === "hours") cut.setMinutes(0);
  if (precision !== "seconds") cut.setSeconds(0, 0);
  return cut;
}

/** Moves a time into the morning or the afternoon of its day. */
export function setMeridiem(date: Date, meridiem: Meridiem): Date {
  const moved = new Date(date);
  moved.setHours((date.getHours() % 12) + (meridiem === "PM" ? 12 : 0));
  return moved;
}

/** Writes a time as in "09:05:00", in the digits of the user's language. */
export function defaultCombinedRenderer(date: Date, precision: TimePrecision): string {
  const parts = [date.getHours(), date.getMinutes(), date.getSeconds()];
  const count = precision === "hours" ? 1 : precision === "minutes" ? 2 : 3;
  return parts
    .slice(0, count)
    .map((part) => part.toLocaleString(undefined, { minimumIntegerDigits: 2 }))
    .join(":");
}

/** Moves a date by months. A day that the new month doesn't have becomes its last one. */
export function addMonths(date: Date, months: number): Date {
  const moved = new Date(date);
  moved.setDate(1);
  moved.setMonth(moved.getMonth() + months);
  const lastDay = new Date(moved.getFullYear(), moved.getMonth() + 1, 0).getDate();
  moved.setDate(Math.min(date.getDate(), lastDay));
  return moved;
}

export function addDays(date: Date, days: number): Date {
  const moved = new Date(date);
  moved.setDate(moved.getDate() + days);
  return moved;
}

/** Returns on which day of the week calendars begin where the user lives: 0 for Sunday. */
export function getFirstWeekday(language: string | undefined): number {
  const locale = new Intl.Locale(language || navigator.language) as Intl.Locale & {
    getWeekInfo?: () => { readonly firstDay: number };
  };
  return (locale.getWeekInfo?.().firstDay ?? 1) % 7;
}
