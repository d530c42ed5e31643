import { StandardTypeNames } from "./PropertyDescription.ts";
import { PropertyRecord } from "./PropertyRecord.ts";
import { PropertyValueFormat } from "./PropertyValue.ts";

/** As ISO 8601 writes them. Without a time zone, the time is that of the place. */
const dateTimePattern = /^\d{4}-\d\d-\d\dT\d\d:\d\d(:\d\d(\.\d+)?)?(Z|[+-]\d\d(:?\d\d)?)?$/i;

/** Makes a record of a value that others have written in JSON, with a text for people. JSON has no dates but texts. */
export function createRecordOfJson(name: string, value: unknown): PropertyRecord {
  const create = (typename: string, content?: { readonly value: string | number | boolean | Date; text: string }) =>
    new PropertyRecord(
      {
        valueFormat: PropertyValueFormat.Primitive,
        ...(content && { value: content.value, displayValue: content.text }),
      },
      { name, displayLabel: name, typename },
    );
  if (value === null || value === undefined) return create(StandardTypeNames.String);
  if (typeof value === "number") return create(StandardTypeNames.Double, { value, text: String(value) });
  if (typeof value === "boolean") return create(StandardTypeNames.String, { value, text: String(value) });
  const text = typeof value === "object" ? JSON.stringify(value) : String(value);
  const date = dateTimePattern.test(text) ? new Date(text) : undefined;
  if (!date || Number.isNaN(date.getTime())) return create(StandardTypeNames.String, { value: text, text });
  const language = globalThis.document?.documentElement.lang || undefined;
  const dateText = date.toLocaleString(language, { dateStyle: "medium", timeStyle: "short" });
  return create(StandardTypeNames.DateTime, { value: date, text: dateText });
}
