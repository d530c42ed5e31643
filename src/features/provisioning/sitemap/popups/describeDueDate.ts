/*
 * Turns a due date into a short text and an overdue flag by counting calendar days from today.
 */
import type english from "#locales/en/SiteMap.json";
import type { Translate } from "#ui/kit/foundation/PackageTexts.ts";
import { getTextLocale } from "#ui/kit/foundation/textLocale.ts";

const millisecondsPerDay = 86_400_000;

/** Says when something is due, in days if that is soon or has passed. The date is a day in UTC; today is people's own. */
export function describeDueDate(
  dueDate: string,
  isClosed: boolean,
  translate: Translate<typeof english>,
  now = Date.now(),
): { readonly text: string; readonly isOverdue: boolean } {
  const time = Date.parse(dueDate);
  if (Number.isNaN(time)) return { text: "-", isOverdue: false };
  const today = new Date(now);
  // Takes the local calendar day as if it were in UTC, so both sides are UTC days and daylight
  // saving can't shift the count. Due on January 1, with January 2 on people's own calendar, gives
  // -1.
  const todayInUtc = Date.UTC(today.getFullYear(), today.getMonth(), today.getDate());
  const days = Math.floor((time - todayInUtc) / millisecondsPerDay);
  const date = () => new Intl.DateTimeFormat(getTextLocale(), { dateStyle: "medium", timeZone: "UTC" }).format(time);
  // Exactly 7 days ahead still counts as soon; from 8 on, the date itself is shown.
  if (isClosed || days > 7) return { text: date(), isOverdue: false };
  const text =
    days < -1
      ? translate("dates.daysOverdue", { numOfDays: -days })
      : days === -1
        ? translate("dates.oneDayOverdue")
        : days === 0
          ? translate("dates.dueToday")
          : days === 1
            ? translate("dates.dueTomorrow")
            : translate("dates.dueIn", { numOfDays: days });
  return { text, isOverdue: days < 0 };
}
