/*
 * Edits a record as text and converts what was typed back to the property's type. The text of the
 * record may arrive later than the first render, so the field shows it only until somebody types.
 * `read` decides between the record's own value and a converted one, and serves both
 * useFieldEditor and commits on each change.
 */
import { useRef, useState } from "react";
import { isPrimitiveValue, type PropertyValue, PropertyValueFormat } from "#frontend/property/PropertyValue.ts";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { convertRecordToString } from "#ui/property/convert/convertRecordToString.ts";
import { TypeConverterManager } from "#ui/property/convert/TypeConverterManager.ts";
import { useAsyncValue } from "#ui/property/convert/useAsyncValue.ts";
import { LockTextEditor } from "./DecoratedInput.tsx";
import { PropertyEditorBase, type PropertyEditorProps, type PropertyRecordEditorProps } from "./PropertyEditor.ts";
import { useFieldEditor } from "./useFieldEditor.ts";

/** Edits values of any type by their text. */
export class TextPropertyEditor extends PropertyEditorBase {
  readonly Editor = TextEditor;
}

export function TextEditor(props: PropertyEditorProps) {
  return props.propertyRecord ? <RecordTextEditor {...props} propertyRecord={props.propertyRecord} /> : null;
}

/**
 * The field is read-only for values that are not primitive, since what `read` makes of typed text
 * is a primitive value.
 */
function RecordTextEditor(props: PropertyRecordEditorProps) {
  const { propertyRecord, onCommit, onBlur, className, style, shouldCommitOnChange, decoration } = props;
  const { property, isReadonly, isDisabled } = propertyRecord;
  // Kept in state so that the conversion runs once, when the component appears, and each render
  // passes the same result to `useAsyncValue`.
  const [convertText] = useState(() => convertRecordToString(propertyRecord));
  // Empty until the converted text is there.
  const initialText = useAsyncValue(convertText) ?? "";
  // Undefined until the first change. An emptied field is "", which `??` keeps, so the initial
  // text doesn't come back.
  const [typed, setTyped] = useState<string>();
  const latest = useRef<string>(undefined);
  // Returns undefined when the converter can't make a value of the text. Typing a change and then
  // undoing it by hand counts as no change, because the text equals the initial one again.
  const read = (): PropertyValue | undefined => {
    const text = latest.current;
    // Its own text may be shorter than the value.
    if (text === undefined || text === initialText) return propertyRecord.value;
    // The converter belongs to the type of the property, and the typed text stays the display
    // value as it is.
    const value = TypeConverterManager.getConverter(property.typename).convertFromString(text);
    return value === undefined ? undefined : { valueFormat: PropertyValueFormat.Primitive, value, displayValue: text };
  };
  const field = useFieldEditor(props, read);
  return (
    <LockTextEditor
      ref={field}
      id={property.name}
      aria-label={property.displayLabel}
      className={joinClasses("components-cell-editor", className)}
      style={style}
      readOnly={isReadonly || !isPrimitiveValue(propertyRecord.value)}
      disabled={isDisabled}
      minLength={property.constraints?.minimumLength}
      maxLength={property.constraints?.maximumLength}
      decoration={decoration}
      value={typed ?? initialText}
      onChange={({ target }) => {
        // The ref comes first, since `read` runs in this same event, before the new state is
        // rendered.
        latest.current = target.value;
        setTyped(target.value);
        const newValue = shouldCommitOnChange && read();
        if (newValue) onCommit?.({ propertyRecord, newValue });
      }}
      onBlur={onBlur}
    />
  );
}
