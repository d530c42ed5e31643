import { useEffect, useRef, useState } from "react";
import { readDecimal } from "#frontend/quantity/readDecimal.ts";
import { text } from "#product/texts.ts";
import { TextInput } from "#ui/kit/input/Input.tsx";
import { StatusMessage } from "#ui/kit/input/StatusMessage.tsx";

interface FieldProps<T> {
  readonly label: string;
  readonly value: T;
  readonly disabled?: boolean;
  /** Called when people have finished: they press Enter or go elsewhere. */
  readonly onChange: (value: T) => void;
}

/** A field whose text counts when people have finished it. Escape brings the last one back. */
export function TextField({ label, value, disabled, onChange }: FieldProps<string>) {
  return <CommittedInput label={label} value={value} disabled={disabled} onCommit={onChange} />;
}

export interface NumberFieldProps extends Omit<FieldProps<number>, "value"> {
  readonly value: number | undefined;
  /** The bounds belong to the range. */
  readonly minimum?: number;
  readonly maximum?: number;
  readonly isInteger?: boolean;
}

/** A field for a number. What is none, or lies outside of the range, is marked and doesn't count. */
export function NumberField({ value, minimum, maximum, isInteger, onChange, ...field }: NumberFieldProps) {
  const findFault = (typed: string) => {
    const number = readDecimal(typed);
    if (!Number.isFinite(number) || (isInteger && !Number.isInteger(number)))
      return text(isInteger ? "shared.noInteger" : "shared.noNumber");
    if (minimum !== undefined && number < minimum) return text("shared.tooSmall", { minimum });
    if (maximum !== undefined && number > maximum) return text("shared.tooLarge", { maximum });
    return undefined;
  };
  return (
    <CommittedInput
      {...field}
      value={value === undefined ? "" : String(value)}
      findFault={findFault}
      inputMode="decimal"
      onCommit={(typed) => onChange(readDecimal(typed))}
    />
  );
}

interface CommittedInputProps extends Omit<FieldProps<string>, "onChange"> {
  readonly onCommit: (typed: string) => void;
  /** Says what is wrong with a text. */
  readonly findFault?: (typed: string) => string | undefined;
  readonly inputMode?: "decimal";
}

function CommittedInput({ label, value, disabled, onCommit, findFault, inputMode }: CommittedInputProps) {
  /** What people have typed, until it counts; `undefined` while that is nothing. */
  const [typed, setTyped] = useState<string>();
  // biome-ignore lint/correctness/useExhaustiveDependencies: another value takes the place of what was typed
  useEffect(() => setTyped(undefined), [value]);
  const fault = typed === undefined || typed === value ? undefined : findFault?.(typed);
  const committed = useRef<string>(undefined);
  const commit = () => {
    if (typed === undefined || typed === value || fault) return;
    committed.current = typed;
    onCommit(typed);
  };
  return (
    <div className="shared-settings-field">
      <TextInput
        aria-label={label}
        inputMode={inputMode}
        value={typed ?? value}
        disabled={disabled}
        status={fault ? "negative" : undefined}
        onChange={({ target }) => setTyped(target.value)}
        // Enter tries once more what couldn't be saved; going elsewhere doesn't.
        onBlur={() => committed.current !== typed && commit()}
        onKeyDown={(event) => {
          if (event.key === "Enter") commit();
          if (event.key !== "Escape" || typed === undefined) return;
          // The settings stay open.
          event.stopPropagation();
          setTyped(undefined);
        }}
      />
      {fault && <StatusMessage status="negative">{fault}</StatusMessage>}
    </div>
  );
}
