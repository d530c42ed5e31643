/*
 * Edits a number as text through the format and parse functions that its property supplies.
 * CustomNumberEditor looks up the parameters and draws nothing without a record or a format;
 * FormattedNumberEditor does the editing. The text lives in state for drawing and in a ref for
 * reading, because a value may be read right after a change and before the next render. The field
 * editor hook asks for the value or the parse error, while Escape steps back to the last valid
 * text and then cancels.
 */
import { type KeyboardEvent, useRef, useState } from "react";
import {
  type CustomFormattedNumberParams,
  type IconEditorParams,
  type InputEditorSizeParams,
  type PropertyEditorParams,
  PropertyEditorParamTypes,
} from "#frontend/property/PropertyDescription.ts";
import { isPrimitiveValue, type PropertyValue, PropertyValueFormat } from "#frontend/property/PropertyValue.ts";
import { UiAdmin } from "#frontend/services/UiAdmin.ts";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { SpecIcon } from "#ui/kit/icons/SpecIcon.tsx";
import { LockNumberEditor } from "./DecoratedInput.tsx";
import { PropertyEditorBase, type PropertyEditorProps, type PropertyRecordEditorProps } from "./PropertyEditor.ts";
import { useFieldEditor } from "./useFieldEditor.ts";

/** Edits numbers that functions of their property write and read. */
export class CustomNumberPropertyEditor extends PropertyEditorBase {
  readonly Editor = CustomNumberEditor;
}

export function CustomNumberEditor(props: PropertyEditorProps) {
  const { propertyRecord } = props;
  const find = <Params extends PropertyEditorParams>(type: Params["type"]) =>
    propertyRecord?.property.editor?.params?.find((params): params is Params => params.type === type);
  const format = find<CustomFormattedNumberParams>(PropertyEditorParamTypes.CustomFormattedNumber);
  // Checked before the inner component is drawn, so that its hooks can count on both being there.
  if (!propertyRecord || !format) return null;
  const icon = find<IconEditorParams>(PropertyEditorParamTypes.Icon);
  const size = find<InputEditorSizeParams>(PropertyEditorParamTypes.InputEditorSize);
  return <FormattedNumberEditor {...props} propertyRecord={propertyRecord} format={format} icon={icon} size={size} />;
}

interface FormattedNumberEditorProps extends PropertyRecordEditorProps {
  readonly format: CustomFormattedNumberParams;
  readonly icon: IconEditorParams | undefined;
  readonly size: InputEditorSizeParams | undefined;
}

function FormattedNumberEditor({ format, icon, size, ...props }: FormattedNumberEditorProps) {
  const { propertyRecord, onCommit, onCancel, onBlur, className, style, shouldCommitOnChange, decoration } = props;
  const { value, property, isReadonly, isDisabled } = propertyRecord;
  // Computed once and then kept, as read compares with it to tell whether anything was changed. An
  // empty display text counts as missing, and a missing number is written as 0.
  const [initialText] = useState(() => {
    if (!isPrimitiveValue(value)) return "";
    return value.displayValue || format.formatFunction(Number(value.value ?? 0));
  });
  const [text, setText] = useState(initialText);
  // Holds the same text as the state, but is up to date at once. Change it through show, or the
  // two drift apart.
  const latest = useRef(text);
  /** Escape goes back to it. */
  const lastValid = useRef(initialText);
  const show = (next: string) => {
    latest.current = next;
    setText(next);
  };
  const read = (): PropertyValue | undefined => {
    // Its own text may be shorter than the number.
    if (latest.current === initialText) return value;
    // The parser gets the ref's text, not the state's, which is still the previous one when a key
    // has just been typed.
    const parsed = format.parseFunction(latest.current);
    if (parsed.value === undefined) return undefined;
    // Reached only when the text could be parsed, so a text with an error does not become the one
    // that Escape restores.
    lastValid.current = latest.current;
    return { valueFormat: PropertyValueFormat.Primitive, value: parsed.value, displayValue: latest.current };
  };
  const field = useFieldEditor(
    props,
    () => {
      // Read first and rewritten after, so the returned value carries the text as typed while the
      // field shows the formatted one.
      const newValue = read();
      if (shouldCommitOnChange && newValue && isPrimitiveValue(newValue) && typeof newValue.value === "number")
        show(format.formatFunction(newValue.value));
      return newValue;
    },
    () => format.parseFunction(latest.current).parseError,
  );
  const pressKey = (event: KeyboardEvent) => {
    if (event.key !== "Enter") UiAdmin.messagePresenter?.closeInputFieldMessage();
    if (event.key !== "Escape") return;
    event.stopPropagation();
    // The first Escape restores the text and the next one cancels, because by then both refs
    // agree. With a last valid "5" and "5x" in the field, one press gives "5" and a second calls
    // onCancel.
    if (latest.current === lastValid.current) return onCancel?.();
    event.preventDefault();
    show(lastValid.current);
  };
  return (
    <LockNumberEditor
      ref={field}
      id={property.name}
      aria-label={property.displayLabel}
      className={joinClasses("components-cell-editor components-customnumber-editor", className)}
      style={style ?? { minWidth: toWidth(size?.size ?? 8), maxWidth: size?.maxLength && toWidth(size.maxLength) }}
      maxLength={size?.maxLength}
      readOnly={isReadonly}
      disabled={isDisabled}
      icon={icon && <SpecIcon iconSpec={icon.definition.iconSpec} />}
      decoration={decoration}
      value={text}
      onChange={({ target }) => {
        // Keeps a locked field from changing its text or committing, whatever the input does with
        // its attributes.
        if (isReadonly || isDisabled) return;
        show(target.value);
        // Without shouldCommitOnChange nothing is parsed here, and the text waits until the field
        // editor asks for it. A text that does not parse is shown but not committed.
        const newValue = shouldCommitOnChange && read();
        if (newValue) onCommit?.({ propertyRecord, newValue });
      }}
      onBlur={onBlur}
      onKeyDown={pressKey}
    />
  );
}

/** Returns the width of this many characters. */
function toWidth(characters: number): string {
  // Allows three quarters of an em for a character, so the default of 8 characters comes to 6em.
  return `${characters * 0.75}em`;
}
