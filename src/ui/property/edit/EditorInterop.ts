/*
 * Takes a property record apart into what an editor needs, and makes a primitive value of what the
 * editor returns. On the way in, the type name picks the editor's type, and toEditorValue brings
 * the raw value into the shape of that type. On the way back no type is given, so the shape of the
 * value decides. Where a display text is set there, convertRecordToString shows it as it stands;
 * otherwise it asks the converter of the type.
 */
import { type PropertyDescription, StandardTypeNames } from "#frontend/property/PropertyDescription.ts";
import type { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import { type PrimitiveValue, PropertyValueFormat, type RawValue } from "#frontend/property/PropertyValue.ts";
import { toDate } from "#ui/property/convert/DateTypeConverters.ts";
import { TypeConverterManager } from "#ui/property/convert/TypeConverterManager.ts";
import type { EditorValueType, PropertyEditorMetadata } from "./EditorSpec.ts";
import { type EditorValue, isEnumValue, isInstanceKeyValue, isNumericValue } from "./EditorValue.ts";

/**
 * Metadata without a value means an empty editor; neither of them means that there is no editor
 * for a plain value.
 */
export interface MetadataAndValue {
  /** Absent when the record can only be edited as a whole. */
  readonly metadata?: PropertyEditorMetadata;
  /**
   * Absent when the record has no value, when merged elements differ, or when the raw value
   * doesn't fit the type.
   */
  readonly value?: EditorValue;
}

/** Leads between property records and the editors of plain values. */
export const EditorInterop = {
  getMetadataAndValue({ value, property, isMerged }: PropertyRecord): MetadataAndValue {
    const type = valueTypes[property.typename];
    // Type names that the table lacks, such as "point2d", end here, as do arrays and structs. A
    // primitive value can itself be a list, namely the coordinates of a point.
    if (!type || value.valueFormat !== PropertyValueFormat.Primitive || Array.isArray(value.value)) return {};
    const { editor, constraints, kindOfQuantityName, quantityType } = property;
    return {
      metadata: {
        type,
        isMerged,
        constraints,
        isInteger: integerTypes.has(property.typename),
        quantityType: kindOfQuantityName ?? quantityType,
        preferredEditor: editor?.name,
        params: editor?.params,
        enum: property.enum,
      },
      value:
        value.value === undefined || isMerged
          ? undefined
          : toEditorValue(type, property, value.value, value.displayValue),
    };
  },

  /** No value gives the empty one. */
  convertToPrimitiveValue(value: EditorValue | undefined): PrimitiveValue {
    const valueFormat = PropertyValueFormat.Primitive;
    if (!value) return { valueFormat };
    // A number that couldn't be read has no raw value and gives the empty value. An empty display
    // text is left out, because convertRecordToString would show it instead of writing the number.
    if (isNumericValue(value))
      return value.rawValue === undefined
        ? { valueFormat }
        : { valueFormat, value: value.rawValue, displayValue: value.displayValue || undefined };
    // With the label as display text, the value can be shown without waiting for the choices.
    if (isEnumValue(value)) return { valueFormat, value: value.choice, displayValue: value.label };
    if (isInstanceKeyValue(value)) return { valueFormat, value: value.key, displayValue: value.label };
    // Texts, booleans and dates remain. They get no display text, so their converters write them.
    return { valueFormat, value: value.value };
  },
};

/**
 * Several type names share an editor type. A name that isn't listed makes its records uneditable
 * as plain values, so a new type has to be added here.
 */
const valueTypes: Readonly<Record<string, EditorValueType | undefined>> = {
  [StandardTypeNames.String]: "string",
  [StandardTypeNames.Text]: "string",
  [StandardTypeNames.URL]: "string",
  [StandardTypeNames.Bool]: "bool",
  [StandardTypeNames.Boolean]: "bool",
  [StandardTypeNames.Number]: "number",
  [StandardTypeNames.Int]: "number",
  [StandardTypeNames.Integer]: "number",
  [StandardTypeNames.Float]: "number",
  [StandardTypeNames.Double]: "number",
  [StandardTypeNames.DateTime]: "dateTime",
  [StandardTypeNames.ShortDate]: "date",
  [StandardTypeNames.Enum]: "enum",
  [StandardTypeNames.Navigation]: "instanceKey",
};

/**
 * Whole and real numbers are both "number" above; this set tells them apart for the metadata.
 */
const integerTypes: ReadonlySet<string> = new Set([StandardTypeNames.Int, StandardTypeNames.Integer]);

/**
 * Returns undefined for a value that doesn't fit the type, and the editor then begins empty.
 */
function toEditorValue(
  type: EditorValueType,
  { typename }: PropertyDescription,
  value: RawValue,
  displayValue = "",
): EditorValue | undefined {
  switch (type) {
    case "string":
      return { value: String(value) };
    // A text goes through the converter, because Boolean("false") would be true.
    case "bool":
      return {
        value:
          typeof value === "string"
            ? TypeConverterManager.getConverter(typename).convertFromString(value) === true
            : Boolean(value),
      };
    case "number": {
      // The whole number: a display text is rounded, and may be in another unit.
      const number =
        typeof value === "number"
          ? value
          : TypeConverterManager.getConverter(typename).convertFromString(String(value));
      // The text "12.5 m" gives 12.5 and is edited as "12.5", without its unit.
      return typeof number === "number" ? { rawValue: number, displayValue: String(number) } : undefined;
    }
    case "date":
    case "dateTime": {
      // Dates and ISO texts pass; a text such as "01/02/2026" gives no value.
      const date = toDate(value);
      return date && { value: date };
    }
    case "enum":
      return typeof value === "string" || typeof value === "number" ? { choice: value } : undefined;
    case "instanceKey":
      // The label is the display text of the record, or empty if it has none.
      return typeof value === "object" && "className" in value ? { key: value, label: displayValue } : undefined;
  }
}
