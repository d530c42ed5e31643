import { presentationTexts } from "#features/presentation/presentationTexts.ts";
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
  switch (type.toLowerCase()) {
    case "datetime":
      return new Date(displayValue).toLocaleString(getUserLocale(), dateTimeFormat);
    case "shortdate":
      return new Date(displayValue).toLocaleDateString(getUserLocale());
    default:
      return displayValue;
  }
}
