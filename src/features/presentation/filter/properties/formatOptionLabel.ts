import { presentationTexts } from "#features/presentation/presentationTexts.ts";
import { formatDay, isDay } from "#ui/property/convert/DateTypeConverters.ts";
import { getUserLocale } from "#ui/property/text/userLocale.ts";

const dateTimeFormat: Intl.DateTimeFormatOptions = {
  year: "numeric",
  month: "numeric",
  day: "numeric",
  hour: "numeric",
  minute: "numeric",
  second: "numeric",
  fractionalSecondDigits: 3,
};

/** Returns how a value is offered for a property of a type. Dates come in ISO form. */
export function formatOptionLabel(displayValue: string, type: string): string {
  if (displayValue === "") return presentationTexts.translate("unique-values-property-editor.empty-value");
  const typeName = type.toLowerCase();
  if (typeName !== "datetime" && typeName !== "shortdate") return displayValue;
  const date = new Date(displayValue);
  // As properties and tables have it: people look for what they see there.
  return typeName === "shortdate" || isDay(date)
    ? formatDay(date)
    : date.toLocaleString(getUserLocale(), dateTimeFormat);
}
