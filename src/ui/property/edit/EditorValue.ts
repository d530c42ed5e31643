/*
 * Defines the shapes in which editors hold values, with guards that tell them apart by the
 * properties they have, since no shape carries a tag. `areEqual` and `getTextValue` go through the
 * guards in turn, so that their last line is left with texts and booleans only. A new shape needs
 * a property that the earlier guards don't match.
 */
import type { InstanceKeyValue } from "#frontend/property/PropertyValue.ts";

export interface NumericEditorValue {
  /** Absent while the text is no number. */
  readonly rawValue?: number;
  /** The text as shown or typed. */
  readonly displayValue: string;
}

export interface TextEditorValue {
  readonly value: string;
}

export interface BooleanEditorValue {
  readonly value: boolean;
}

export interface DateEditorValue {
  readonly value: Date;
}

export interface EnumEditorValue {
  readonly choice: number | string;
  readonly label?: string;
}

export interface InstanceKeyEditorValue {
  readonly key: InstanceKeyValue;
  readonly label: string;
}

/** A value that an editor shows and changes. */
export type EditorValue =
  | NumericEditorValue
  | TextEditorValue
  | BooleanEditorValue
  | DateEditorValue
  | EnumEditorValue
  | InstanceKeyEditorValue;

export const isNumericValue = (value: EditorValue): value is NumericEditorValue => "displayValue" in value;
export const isEnumValue = (value: EditorValue): value is EnumEditorValue => "choice" in value;
export const isInstanceKeyValue = (value: EditorValue): value is InstanceKeyEditorValue => "key" in value;
/**
 * Texts, booleans and dates share the property `value`, so the type of its content has to decide.
 */
export const isTextValue = (value: EditorValue): value is TextEditorValue =>
  "value" in value && typeof value.value === "string";
export const isBooleanValue = (value: EditorValue): value is BooleanEditorValue =>
  "value" in value && typeof value.value === "boolean";
export const isDateValue = (value: EditorValue): value is DateEditorValue =>
  "value" in value && value.value instanceof Date;

/** Returns whether two values mean the same, however they are written. */
export function areEqual(a: EditorValue | undefined, b: EditorValue | undefined): boolean {
  if (!a || !b) return a === b;
  // The text is ignored: "1.50" and "1.5" are equal when both have the raw value 1.5.
  if (isNumericValue(a)) return isNumericValue(b) && a.rawValue === b.rawValue;
  if (isEnumValue(a)) return isEnumValue(b) && a.choice === b.choice;
  if (isInstanceKeyValue(a))
    return isInstanceKeyValue(b) && a.key.id === b.key.id && a.key.className === b.key.className;
  // Two `Date` objects are never identical, so their times are compared.
  if (isDateValue(a)) return isDateValue(b) && a.value.getTime() === b.value.getTime();
  // Here `a` is a text or a boolean. The strict comparison also keeps the text "true" apart from
  // the boolean.
  return "value" in b && a.value === b.value;
}

/** Returns a text for any value, for editors that can't do more than show it. */
export function getTextValue(value: EditorValue | undefined): string | undefined {
  if (!value) return undefined;
  if (isNumericValue(value)) return value.displayValue;
  // The label is left out: a choice of 1 labelled "Large" gives "1".
  if (isEnumValue(value)) return String(value.choice);
  if (isInstanceKeyValue(value)) return value.label;
  return isDateValue(value) ? value.value.toDateString() : String(value.value);
}
