/*
 * Puts a combo box under a label, with an optional message below. Options, value and change
 * handler pass through untouched in the rest props, while what concerns the text input is gathered
 * in `inputProps`. The ids derive from `fieldName`, so it has to be unique on a page.
 */
import { ComboBox, type ComboBoxProps } from "#ui/kit/input/ComboBox.tsx";
import { InputGrid, Label } from "#ui/kit/input/InputGrid.tsx";
import { StatusMessage } from "#ui/kit/input/StatusMessage.tsx";
import { selectText } from "./selectText.ts";

export interface LabeledComboBoxProps<T> extends Pick<ComboBoxProps<T>, "options" | "value" | "onChange"> {
  /** Names its parts for styles and tests. */
  readonly fieldName: string;
  readonly label: string;
  readonly placeholder?: string;
  readonly required?: boolean;
  readonly disabled?: boolean;
  readonly message?: string;
  readonly status?: "negative";
}

/** A list to choose from, under its label. */
export function LabeledComboBox<T>({
  fieldName,
  label,
  placeholder,
  required,
  disabled,
  message,
  status,
  ...comboBox
}: LabeledComboBoxProps<T>) {
  // A `fieldName` of "region" gives the ids "region-label" and "region-input", and the test id
  // "zpv-region-combobox".
  return (
    <InputGrid>
      <Label id={`${fieldName}-label`} required={required} disabled={disabled}>
        {label}
      </Label>
      <ComboBox
        {...comboBox}
        status={status}
        inputProps={{
          id: `${fieldName}-input`,
          placeholder,
          required,
          disabled,
          name: fieldName,
          onFocus: selectText,
        }}
        data-testid={`zpv-${fieldName}-combobox`}
      />
      {message && <StatusMessage status={status}>{message}</StatusMessage>}
    </InputGrid>
  );
}
