import type { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import { PropertyValueFormat } from "#frontend/property/PropertyValue.ts";
import type { PendingText } from "./TypeConverter.ts";
import { TypeConverterManager } from "./TypeConverterManager.ts";

/** Returns what people read for a primitive value: its display text if it has one. Arrays and structs have no text. */
export function convertRecordToString({ value, property }: PropertyRecord): PendingText {
  if (value.valueFormat !== PropertyValueFormat.Primitive) return "";
  if (value.displayValue !== undefined) return value.displayValue;
  return TypeConverterManager.getConverter(property.typename).convertPropertyToString(property, value.value);
}
