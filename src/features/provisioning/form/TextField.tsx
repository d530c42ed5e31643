/*
 * Wraps a text input with its label and one line below it for an error or a hint. The parent
 * controls the value and gets the whole text on each change.
 */
import { TextInput } from "#ui/kit/input/Input.tsx";
import { InputGrid, Label } from "#ui/kit/input/InputGrid.tsx";
import { StatusMessage } from "#ui/kit/input/StatusMessage.tsx";

export interface TextFieldProps {
  readonly fieldName: string;
  readonly label: string;
  readonly value: string;
  readonly onChange: (value: string) => void;
  readonly onBlur?: () => void;
  readonly required?: boolean;
  readonly disabled?: boolean;
  /** What is wrong with the value. */
  readonly error?: string;
  /**
   * Gives way to `error`. Even an empty string there hides the hint, since `??` passes over only
   * null and undefined.
   */
  readonly hint?: string;
}

/** A text to type, with what is wrong with it below. */
export function TextField({
  fieldName,
  label,
  value,
  onChange,
  onBlur,
  required,
  disabled,
  error,
  hint,
}: TextFieldProps) {
  // `required` reaches the input only as `aria-required`, which announces it without having the
  // browser block an empty field.
  return (
    <InputGrid>
      <Label required={required} disabled={disabled}>
        {label}
      </Label>
      <TextInput
        name={fieldName}
        value={value}
        aria-required={required}
        disabled={disabled}
        autoComplete="off"
        maxLength={255}
        status={error ? "negative" : undefined}
        onChange={({ target }) => onChange(target.value)}
        onBlur={onBlur}
      />
      {(error ?? hint) && <StatusMessage status={error ? "negative" : undefined}>{error ?? hint}</StatusMessage>}
    </InputGrid>
  );
}
