/*
 * Keeps what people type as text and turns it into a number only when it is read. On blur the text
 * is first brought within the limits, then parsed and committed; a text that is no number is left
 * standing and not committed. `read` serves both the blur handler and `useFieldEditor`, and works
 * on a ref so that it sees the newest text. Escape brings back the first text if the owner handles
 * cancelling.
 */
import { useRef, useState } from "react";
import { isPrimitiveValue, type PropertyValue, PropertyValueFormat } from "#frontend/property/PropertyValue.ts";
import { readDecimal } from "#frontend/quantity/readDecimal.ts";
import { TextInput } from "#ui/kit/input/Input.tsx";
import { applyNumericConstraints, type NumericConstraints } from "#ui/property/edit/constraints.ts";
import type { PropertyEditorProps, PropertyRecordEditorProps } from "#ui/property/edit/legacy/PropertyEditor.ts";
import { useFieldEditor } from "#ui/property/edit/legacy/useFieldEditor.ts";

/** Edits plain numbers within the limits of their property. */
export function NumericPropertyEditor(props: PropertyEditorProps) {
  return props.propertyRecord ? <NumericPropertyInput {...props} propertyRecord={props.propertyRecord} /> : null;
}

/** Commits when people leave it. */
export function NumericPropertyInput(props: PropertyRecordEditorProps) {
  const { propertyRecord, onCommit, onCancel, onBlur, className, style } = props;
  const { value, property, isMerged, isReadonly, isDisabled } = propertyRecord;
  const { minimumValue: min, maximumValue: max } = property.constraints ?? {};
  // Stays the same for the life of the component, as both `read` and Escape go back to it.
  const [initialText] = useState(() => (isPrimitiveValue(value) ? String(value.value ?? "") : ""));
  const [text, setText] = useState(initialText);
  // Hides the "--" of merged values while the field has focus. That mark is display only and isn't
  // put into `text`.
  const [isEditing, setEditing] = useState(false);
  // The blur handler changes the text and reads it in the same event, when the state `text` still
  // holds the old one.
  const latest = useRef(text);
  const change = (next: string) => {
    latest.current = next;
    setText(next);
  };
  const read = () => {
    // An untouched field gives back the very value of the record, so its display text isn't lost
    // and a merged one doesn't count as emptied.
    if (latest.current === initialText) return value;
    // Limits are applied here too, since `useFieldEditor` gets this function and may read without
    // a blur before it.
    return parseNumber(applyConstraints({ inputAsString: latest.current, min, max }));
  };
  const field = useFieldEditor(props, read);
  return (
    <TextInput
      ref={field}
      id={property.name}
      aria-label={property.displayLabel}
      size="small"
      inputMode="decimal"
      className={className}
      style={style}
      disabled={isReadonly || isDisabled}
      value={isMerged && !isEditing && text === "" ? "--" : text}
      onChange={({ target }) => change(target.value)}
      onFocus={() => setEditing(true)}
      onBlur={() => {
        // Shows people what gets committed: with a maximum of 10, a typed 12 turns into 10.
        change(applyConstraints({ inputAsString: latest.current, min, max }));
        const newValue = read();
        if (newValue) onCommit?.({ propertyRecord, newValue });
        setEditing(false);
        onBlur?.();
      }}
      onKeyDown={(event) => {
        if (event.key !== "Escape" || !onCancel) return;
        event.preventDefault();
        change(initialText);
        onCancel();
      }}
    />
  );
}

export interface ApplyConstraintsProps extends Omit<NumericConstraints, "value"> {
  readonly inputAsString: string;
}

/** Returns the text of a number, or that of the limit it goes beyond. A text that is no number stays. */
export function applyConstraints({ inputAsString, min, max }: ApplyConstraintsProps): string {
  const value = readDecimal(inputAsString);
  const isLimited = min !== undefined || max !== undefined;
  // Without limits the text stays exactly as typed. With them even a number in range is written
  // anew, so "1.50" becomes "1.5".
  if (!isLimited || !Number.isFinite(value)) return inputAsString;
  return String(applyNumericConstraints({ value, min, max }));
}

/** Returns nothing for a text that is no number. An empty one takes the value away. */
function parseNumber(text: string): PropertyValue | undefined {
  // A value object without a number is still committed; `undefined` below means there is nothing
  // to commit.
  if (text.trim() === "") return { valueFormat: PropertyValueFormat.Primitive };
  const value = readDecimal(text);
  if (!Number.isFinite(value)) return undefined;
  return { valueFormat: PropertyValueFormat.Primitive, value, displayValue: text };
}
