/*
 * Keeps a typed text and its number side by side: rawValue is held to the limits, while
 * displayValue stays as typed, so the field does not change under people's fingers.
 */
import { TextInput } from "#ui/kit/input/Input.tsx";
import { readNumber } from "#ui/property/convert/readNumber.ts";
import { applyNumericConstraints } from "#ui/property/edit/constraints.ts";
import type { EditorMetadata, EditorProps } from "#ui/property/edit/EditorSpec.ts";
import type { NumericEditorValue } from "#ui/property/edit/EditorValue.ts";
import { selectText, useMergedText } from "./TextEditors.tsx";

type NumericEditorProps = EditorProps<EditorMetadata, NumericEditorValue>;

/** A number as a text. What is typed is held to the limits, and shown so once people are done. */
export function NumericEditor({ metadata, value, onChange, size, disabled, id, label }: NumericEditorProps) {
  const { minimumValue: min, maximumValue: max } = metadata.constraints ?? {};
  const change = (text: string) => {
    // A text that gives no number clears rawValue but stays in the field.
    const number = readNumber(text);
    onChange({
      rawValue: number === undefined ? undefined : applyNumericConstraints({ value: number, min, max }),
      displayValue: text,
    });
  };
  const showKeptValue = () => {
    // With a maximum of 10, typing 25 keeps 10 next to the text "25"; on blur 25 differs from 10,
    // so the text becomes "10". A text that already reads as the kept number is left alone.
    if (value?.rawValue === undefined || readNumber(value.displayValue) === value.rawValue) return;
    onChange({ rawValue: value.rawValue, displayValue: String(value.rawValue) });
  };
  return (
    <TextInput
      id={id}
      aria-label={label}
      inputMode="decimal"
      size={size}
      disabled={disabled}
      placeholder={useMergedText(metadata)}
      value={value?.displayValue ?? ""}
      onFocus={selectText}
      onChange={({ target }) => change(target.value)}
      onBlur={showKeptValue}
      onKeyDown={({ key }) => key === "Enter" && showKeptValue()}
    />
  );
}
