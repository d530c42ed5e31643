import { type ChangeEvent, useCallback, useEffect, useRef, useState } from "react";
import { AppServices } from "#frontend/AppServices.ts";
import { type CustomFormattedNumberParams, PropertyEditorParamTypes } from "#frontend/property/PropertyDescription.ts";
import { useLatestRef } from "#ui/kit/foundation/lifecycleHooks.ts";
import { TextInput, type TextInputProps } from "#ui/kit/input/Input.tsx";
import { applyNumericConstraints } from "#ui/property/edit/constraints.ts";
import type { EditorMetadata, EditorProps } from "#ui/property/edit/EditorSpec.ts";
import type { NumericEditorValue } from "#ui/property/edit/EditorValue.ts";
import { findParams } from "#ui/property/edit/findParams.ts";
import { selectText } from "./TextEditors.tsx";

/** A number that functions of the property write and read. */
export function CustomNumberEditor({
  metadata,
  value,
  onChange,
  size,
  disabled,
  id,
  label,
}: EditorProps<EditorMetadata, NumericEditorValue>) {
  const params = findParams<CustomFormattedNumberParams>(metadata, PropertyEditorParamTypes.CustomFormattedNumber);
  const { minimumValue: min, maximumValue: max } = metadata.constraints ?? {};
  const parse = (text: string) => {
    const parsed = params?.parseFunction(text).value;
    const number = parsed === undefined || parsed === "" ? Number.NaN : Number(parsed);
    return Number.isNaN(number) ? undefined : applyNumericConstraints({ value: number, min, max });
  };
  return (
    <FormattedNumericInput
      id={id}
      aria-label={label}
      size={size}
      disabled={disabled}
      value={value ?? { displayValue: "" }}
      onChange={onChange}
      parseValue={parse}
      formatValue={useCurrentFormat(params?.formatFunction)}
    />
  );
}

/** Returns another function each time that formats have changed, so that numbers are written again. */
function useCurrentFormat(format: (value: number) => string = String): (value: number) => string {
  const [current, setCurrent] = useState(() => ({ write: (value: number) => format(value), format }));
  const renew = useCallback(() => setCurrent({ write: (value) => format(value), format }), [format]);
  useEffect(() => AppServices.quantityFormatter.onFormattingReady.addListener(renew), [renew]);
  if (current.format !== format) renew();
  return current.write;
}

export interface FormattedNumericInputProps extends Omit<TextInputProps, "value" | "onChange"> {
  readonly value: NumericEditorValue;
  /** Called with each change, and once at first with the text of the value. */
  readonly onChange: (value: NumericEditorValue) => void;
  readonly parseValue: (text: string) => number | undefined;
  readonly formatValue: (number: number) => string;
}

/** A number in a format. Another format writes it again. */
export function FormattedNumericInput({
  value: initial,
  onChange,
  parseValue,
  formatValue,
  ...attributes
}: FormattedNumericInputProps) {
  const told = useRef<NumericEditorValue>(undefined);
  const tell = (next: NumericEditorValue) => {
    if (told.current === next) return;
    told.current = next;
    onChange(next);
  };
  const options = { initialValue: initial.rawValue, formatValue, parseValue };
  // At once: an owner that gets a key only after the next one would take that back.
  const { value, inputProps } = useParsedNumberInput({ ...options, onType: tell });
  const latestTell = useLatestRef(tell);
  useEffect(() => latestTell.current(value), [value, latestTell]);
  return <TextInput onFocus={selectText} {...attributes} {...inputProps} />;
}

/** Shows people what a number looks like here. */
const sampleNumber = 123.45;

export interface ParsedNumberInputOptions {
  /** Another number takes the place of what people have typed. */
  readonly initialValue: number | undefined;
  /** Another function writes the number again, so callers keep theirs. */
  readonly formatValue: (number: number) => string;
  readonly parseValue: (text: string) => number | undefined;
  /** Called with what people type, before it is drawn. */
  readonly onType?: (value: NumericEditorValue) => void;
}

/** Keeps a number together with the text that people type for it. */
export function useParsedNumberInput({ initialValue, formatValue, parseValue, onType }: ParsedNumberInputOptions) {
  const write = (rawValue: number | undefined): NumericEditorValue => ({
    rawValue,
    displayValue: rawValue === undefined ? "" : formatValue(rawValue),
  });
  const [state, setState] = useState(() => ({ value: write(initialValue), formatValue, initialValue }));
  let { value } = state;
  // The owner has set another number than what was typed here.
  if (state.initialValue !== initialValue && value.rawValue !== initialValue) value = write(initialValue);
  else if (state.formatValue !== formatValue) value = write(value.rawValue);
  if (value !== state.value || state.initialValue !== initialValue) setState({ value, formatValue, initialValue });
  return {
    value,
    inputProps: {
      placeholder: formatValue(sampleNumber),
      value: value.displayValue,
      onChange: ({ target }: ChangeEvent<HTMLInputElement>) => {
        const typed = { rawValue: parseValue(target.value), displayValue: target.value };
        setState({ value: typed, formatValue, initialValue });
        onType?.(typed);
      },
    },
  };
}
