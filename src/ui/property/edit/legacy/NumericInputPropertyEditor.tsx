/*
 * Edits a number in a numeric field that is limited by the property's range. The field shows the
 * text as it was typed, while a ref keeps the number it stands for. `read` turns that number into
 * a property value, both for useFieldEditor and for commits on each change.
 */
import { useRef, useState } from "react";
import { PropertyEditorParamTypes, type RangeEditorParams } from "#frontend/property/PropertyDescription.ts";
import { isPrimitiveValue, type PropertyValue, PropertyValueFormat } from "#frontend/property/PropertyValue.ts";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { applyNumericConstraints } from "#ui/property/edit/constraints.ts";
import { LockNumericEditor } from "./DecoratedInput.tsx";
import { PropertyEditorBase, type PropertyEditorProps, type PropertyRecordEditorProps } from "./PropertyEditor.ts";
import { useFieldEditor } from "./useFieldEditor.ts";

/** Edits numbers in a field with arrows that count them up and down. */
export class NumericInputPropertyEditor extends PropertyEditorBase {
  readonly Editor = NumericInputEditor;
}

/**
 * Shows nothing without a record, so that the hooks of the inner component can count on one.
 */
export function NumericInputEditor(props: PropertyEditorProps) {
  return props.propertyRecord ? <RecordNumberEditor {...props} propertyRecord={props.propertyRecord} /> : null;
}

function RecordNumberEditor(props: PropertyRecordEditorProps) {
  const { propertyRecord, onCommit, onBlur, className, style, shouldCommitOnChange, decoration } = props;
  const { value, property, isReadonly, isDisabled } = propertyRecord;
  const range = property.editor?.params?.find(
    (params): params is RangeEditorParams => params.type === PropertyEditorParamTypes.Range,
  );
  // Each bound is chosen by itself: a range parameter with only a minimum still takes its maximum
  // from the property's constraints.
  const min = range?.minimum ?? property.constraints?.minimumValue;
  const max = range?.maximum ?? property.constraints?.maximumValue;
  // Starts empty when the record's value is not primitive, or is null or undefined.
  const [text, setText] = useState(() => (isPrimitiveValue(value) ? String(value.value ?? "") : ""));
  // "unchanged" means that nobody has typed yet, which differs from NaN, the mark of a field
  // without a number.
  const latest = useRef<number | "unchanged">("unchanged");
  // Gives the record's own value while nothing was typed, and undefined when there is no number.
  // Otherwise the number goes through the constraints first, and the display text is written from
  // the result: with no bounds in the way, "007" becomes 7 and shows as "7".
  const read = (): PropertyValue | undefined => {
    if (latest.current === "unchanged") return value;
    if (Number.isNaN(latest.current)) return undefined;
    const number = applyNumericConstraints({ value: latest.current, min, max });
    return { valueFormat: PropertyValueFormat.Primitive, value: number, displayValue: String(number) };
  };
  const field = useFieldEditor(props, read);
  return (
    <LockNumericEditor
      ref={field}
      id={property.name}
      aria-label={property.displayLabel}
      className={joinClasses("components-cell-editor", className)}
      style={style}
      min={min}
      max={max}
      step={range?.step ?? "any"}
      readOnly={isReadonly}
      disabled={isDisabled}
      decoration={decoration}
      value={text}
      onChange={(number = Number.NaN, typed) => {
        // An emptied field arrives as undefined, and the parameter's default turns it into NaN.
        // The ref is set first because `read` uses it below.
        latest.current = number;
        setText(typed);
        // False without `shouldCommitOnChange` and undefined without a number, so neither case
        // commits.
        const newValue = shouldCommitOnChange && read();
        if (newValue) onCommit?.({ propertyRecord, newValue });
      }}
      onBlur={onBlur}
    />
  );
}
