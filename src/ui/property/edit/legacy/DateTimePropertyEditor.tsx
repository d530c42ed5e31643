/*
 * Edits a date and time in a popover that opens from a button showing the current text. The picked
 * date is a draft in state: the calendar and the time field both replace it, OK commits it, and
 * any other way of closing puts the first date back. Whether something was edited is told by the
 * identity of the date object, so dates here must be replaced and not modified.
 */
import { useImperativeHandle, useRef, useState } from "react";
import { isPrimitiveValue, type PropertyValue, PropertyValueFormat } from "#frontend/property/PropertyValue.ts";
import { Button } from "#ui/kit/input/Button.tsx";
import { DatePicker } from "#ui/kit/input/DatePicker.tsx";
import { Popover } from "#ui/kit/overlay/Popover.tsx";
import { toDate } from "#ui/property/convert/DateTypeConverters.ts";
import { IntlFormatter } from "./IntlFormatter.ts";
import { PropertyEditorBase, type PropertyEditorProps, type PropertyRecordEditorProps } from "./PropertyEditor.ts";
import { PopupOkCancelButtons } from "./popupButtons.tsx";
import { TimeField, type TimeSpec } from "./TimeField.tsx";

/**
 * Shared by all editors of this kind, for the button as well as for the display text of a new
 * value.
 */
const formatter = new IntlFormatter();

/** Edits a date and a time in a box of its own. Nothing counts until people press its first button. */
export class DateTimePropertyEditor extends PropertyEditorBase {
  readonly Editor = DateTimeEditor;
  /** The box has its own ways to end. */
  override get containerHandlesBlur(): boolean {
    return false;
  }
  override get containerHandlesEnter(): boolean {
    return false;
  }
  override get containerHandlesTab(): boolean {
    return false;
  }
}

export function DateTimeEditor(props: PropertyEditorProps) {
  // The inner editor reads the record in its first hooks, so it is only drawn when there is one.
  return props.propertyRecord ? <RecordDateEditor {...props} propertyRecord={props.propertyRecord} /> : null;
}

function RecordDateEditor({ propertyRecord, onCommit, onCancel, ref }: PropertyRecordEditorProps) {
  const { value, property, isReadonly, isDisabled } = propertyRecord;
  // A value that gives no date starts at the present moment. The state keeps this one object for
  // as long as the editor lives, which the comparison in toPropertyValue relies on.
  const [initialDate] = useState(() => (isPrimitiveValue(value) ? toDate(value.value) : undefined) ?? new Date());
  const [date, setDate] = useState(initialDate);
  const [isOpen, setOpen] = useState(false);
  const button = useRef<HTMLButtonElement>(null);
  const text = formatter.formateDate(date);
  // An untouched date gives back the original value, so pressing OK on an empty property does not
  // store the moment at which the editor was opened.
  const toPropertyValue = (): PropertyValue =>
    date === initialDate ? value : { valueFormat: PropertyValueFormat.Primitive, value: date, displayValue: text };
  // Without a dependency list the handle is made anew on each render, so getPropertyValue sees the
  // latest date.
  useImperativeHandle(ref, () => ({
    getPropertyValue: async () => toPropertyValue(),
    get htmlElement() {
      return button.current;
    },
    get hasFocus() {
      // Asks the document that the button is in, which also works when the editor is drawn in
      // another window.
      return button.current !== null && button.current === button.current.ownerDocument.activeElement;
    },
  }));
  const cancel = () => {
    setOpen(false);
    // Restores the very same object, so that the date counts as unedited again.
    setDate(initialDate);
    onCancel?.();
  };
  return (
    <Popover
      aria-label={property.displayLabel}
      visible={isOpen}
      onVisibleChange={(isVisible) => (isVisible ? setOpen(true) : cancel())}
      content={
        <>
          <DatePicker setFocus date={date} onChange={(next) => setDate(next)} showDatesOutsideMonth={false} />
          <TimeField
            use12Hours
            time={{ hours: date.getHours(), minutes: date.getMinutes(), seconds: date.getSeconds() }}
            onTimeChange={(time) => setDate(setTime(date, time))}
          />
          <PopupOkCancelButtons
            onOk={() => {
              // Closes through the state directly and not through cancel, which would drop the
              // picked date.
              setOpen(false);
              onCommit?.({ propertyRecord, newValue: toPropertyValue() });
            }}
            onCancel={cancel}
          />
        </>
      }
    >
      <Button
        ref={button}
        id={property.name}
        size="small"
        disabled={isDisabled || isReadonly}
        aria-label={`${property.displayLabel}: ${text}`}
        className="components-editor-button"
      >
        {text}
      </Button>
    </Popover>
  );
}

function setTime(date: Date, { hours, minutes, seconds }: TimeSpec): Date {
  // A copy is needed: changing the given date in place would also alter initialDate and keep its
  // identity, so the edit would go unnoticed. Milliseconds stay as they were, since setHours gets
  // none.
  const changed = new Date(date);
  changed.setHours(hours, minutes, seconds);
  return changed;
}
