import type { ReactNode } from "react";
import { IconInput, TextInput, type TextInputProps } from "#ui/kit/input/Input.tsx";
import { InputWithDecorations } from "#ui/kit/input/InputGrid.tsx";

export interface DecoratedInputProps extends Omit<TextInputProps, "size"> {
  /** Stands at the end of the field. */
  readonly decoration?: ReactNode;
  /** Stands at its beginning. */
  readonly icon?: ReactNode;
}

function DecoratedInput({ decoration, icon, ...attributes }: DecoratedInputProps) {
  if (decoration)
    return (
      <InputWithDecorations className="components-editor-decorated">
        {icon}
        <TextInput {...attributes} size="small" />
        {decoration}
      </InputWithDecorations>
    );
  return icon ? <IconInput icon={icon} {...attributes} /> : <TextInput {...attributes} size="small" />;
}

/** A text, with the lock of a tool setting. */
export function LockTextEditor(props: DecoratedInputProps) {
  return <DecoratedInput data-testid="components-text-editor" {...props} />;
}

/** A number that is written in a format. */
export function LockNumberEditor(props: DecoratedInputProps) {
  return <DecoratedInput data-testid="components-customnumber-editor" {...props} />;
}

export interface LockNumericEditorProps extends Omit<DecoratedInputProps, "icon" | "onChange"> {
  /** Gets the number, which is absent while the text is none, and the text. */
  readonly onChange?: (value: number | undefined, text: string) => void;
}

/** A number with arrows that count it up and down. */
export function LockNumericEditor({ onChange, ...props }: LockNumericEditorProps) {
  return (
    <DecoratedInput
      type="number"
      {...props}
      onChange={({ target }) => onChange?.(target.value === "" ? undefined : Number(target.value), target.value)}
    />
  );
}
