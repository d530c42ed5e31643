/*
 * Edits a number in a native number field and tidies its text when people leave it. The editor
 * collects limits, step and decimals from the metadata and hands them to useNumericInput, which
 * returns the attributes to spread on the field. The hook holds the text itself and reports it as
 * a string; the editor turns that into a limited number and passes both on.
 */
import { type ChangeEvent, useState } from "react";
import {
  type InputEditorSizeParams,
  PropertyEditorParamTypes,
  type RangeEditorParams,
} from "#frontend/property/PropertyDescription.ts";
import { TextInput } from "#ui/kit/input/Input.tsx";
import { applyNumericConstraints } from "#ui/property/edit/constraints.ts";
import type { EditorMetadata, EditorProps } from "#ui/property/edit/EditorSpec.ts";
import type { NumericEditorValue } from "#ui/property/edit/EditorValue.ts";
import { findParams } from "#ui/property/edit/findParams.ts";
import { selectText, useMergedText } from "./TextEditors.tsx";

/** A number with arrows that count it up and down. */
export function NumericInputEditor({
  metadata,
  value,
  onChange,
  size,
  disabled,
  id,
  label,
}: EditorProps<EditorMetadata, NumericEditorValue>) {
  const range = findParams<RangeEditorParams>(metadata, PropertyEditorParamTypes.Range);
  const { maxLength } = findParams<InputEditorSizeParams>(metadata, PropertyEditorParamTypes.InputEditorSize) ?? {};
  // The limits of the range parameters win over the constraints, one by one: a range with only a
  // minimum still takes its maximum from the constraints.
  const min = range?.minimum ?? metadata.constraints?.minimumValue;
  const max = range?.maximum ?? metadata.constraints?.maximumValue;
  const inputProps = useNumericInput({
    min,
    max,
    step: range?.step,
    precision: range?.precision,
    maxLength,
    value: value?.displayValue ?? "",
    onChange: (text) => {
      // An empty field means no number. Without this check Number("") would turn it into 0.
      const number = text === "" ? undefined : applyNumericConstraints({ value: Number(text), min, max });
      onChange({ rawValue: number, displayValue: text });
    },
  });
  return (
    <TextInput
      {...inputProps}
      id={id}
      aria-label={label}
      size={size}
      disabled={disabled}
      placeholder={useMergedText(metadata)}
      onFocus={selectText}
    />
  );
}

export interface NumericInputOptions {
  readonly min?: number;
  readonly max?: number;
  readonly step?: number;
  /** The number of decimals; with 0 or none, as many as the number has. */
  readonly precision?: number;
  readonly maxLength?: number;
  readonly value: string;
  readonly onChange: (text: string) => void;
}

/** Returns the attributes of a field for a number, which is written with its decimals and within its limits when people leave it. */
export function useNumericInput({ min, max, step, precision, maxLength, value, onChange }: NumericInputOptions) {
  const format = (text: string) => {
    // Empty text and text that is no number pass through unchanged, so that neither becomes "0" or
    // "NaN".
    if (text === "" || Number.isNaN(Number(text))) return text;
    const number = applyNumericConstraints({ value: Number(text), min, max });
    return precision ? number.toFixed(precision) : String(number);
  };
  const [text, setText] = useState(() => format(value));
  const [source, setSource] = useState(value);
  // Setting state while rendering is fine here because source then equals value and the branch is
  // not entered again. Comparing formatted texts keeps what people type: with a precision of 2,
  // "1.5" stays when the owner sends "1.50".
  if (value !== source) {
    setSource(value);
    // The owner has set another number than what was typed here.
    if (format(value) !== format(text)) setText(format(value));
  }
  const change = (next: string) => {
    setText(next);
    onChange(next);
  };
  return {
    type: "number",
    min,
    max,
    step,
    value: text,
    onChange: ({ target }: ChangeEvent<HTMLInputElement>) => {
      // Browsers ignore maxlength on number fields, so a text that is too long is dropped here.
      // Sign and decimal point count as characters.
      if (maxLength === undefined || target.value.length <= maxLength) change(target.value);
    },
    onBlur: () => {
      const isOutside = Number(format(text)) !== Number(text);
      // Without a precision the text is rewritten only when the limits change its number: "1.50"
      // stays, but "12" with a maximum of 10 becomes "10".
      const formatted = precision || isOutside ? format(text) : text;
      if (formatted !== text) change(formatted);
    },
  };
}
