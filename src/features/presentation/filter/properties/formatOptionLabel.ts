import { presentationTexts } from "#features/presentation/presentationTexts.ts";
import { isDay } from "#ui/property/convert/DateTypeConverters.ts";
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
  if (isDay(date)) return date.toLocaleDateString(getUserLocale(), { dateStyle: "medium", timeZone: "UTC" });
  return typeName === "datetime"
    ? date.toLocaleString(getUserLocale(), dateTimeFormat)
    : date.toLocaleDateString(getUserLocale(), { dateStyle: "medium" });
}
