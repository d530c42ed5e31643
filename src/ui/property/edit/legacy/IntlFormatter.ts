import { getUserLocale } from "#ui/property/text/userLocale.ts";

const format: Intl.DateTimeFormatOptions = {
  weekday: "short",
  year: "numeric",
  month: "2-digit",
  day: "2-digit",
  hour: "numeric",
  hour12: true,
  minute: "numeric",
  second: "numeric",
};

/** Writes dates with their times, for the button of a date picker. */
export class IntlFormatter {
  private formatter: Intl.DateTimeFormat | undefined;

  constructor(formatter?: Intl.DateTimeFormat) {
    this.formatter = formatter;
  }

  formateDate(date: Date): string {
    this.formatter ??= new Intl.DateTimeFormat(getUserLocale(), format);
    return this.formatter.format(date);
  }
}
