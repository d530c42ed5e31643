/*
 * Shows an editor for one property record in a popup, and passes on what is entered if it is a
 * number. The editor calls the handler on commit and `onCancel` on cancel; neither closes the
 * popup here, so that is up to its owner.
 */
import type { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import { PropertyValueFormat } from "#frontend/property/PropertyValue.ts";
import type { PropertyUpdatedArgs } from "#ui/property/edit/legacy/PropertyEditor.ts";
import { PropertyRecordEditor } from "#ui/property/edit/PropertyRecordEditor.tsx";
import { PlacedPopup, type PlacedPopupProps } from "./PlacedPopup.tsx";

/** Hands on the number that people have entered. An empty entry hands on nothing. */
export class InputEditorCommitHandler {
  private readonly onCommit: (value: number) => void;

  constructor(onCommit: (value: number) => void) {
    this.onCommit = onCommit;
  }

  /**
   * An arrow function keeps `this` when the editor gets it as a bare callback.
   */
  readonly handleCommit = ({ newValue }: PropertyUpdatedArgs): void => {
    // The test is for the type and not for truth, so 0 is handed on. Text, a missing value or a
    // value that isn't primitive is dropped silently.
    if (newValue.valueFormat === PropertyValueFormat.Primitive && typeof newValue.value === "number")
      this.onCommit(newValue.value);
  };
}

export interface InputEditorPopupProps extends Omit<PlacedPopupProps, "placement" | "children"> {
  /**
   * Required here, though optional for a placed popup: Escape, a press outside and the editor all
   * end in it.
   */
  readonly onCancel: () => void;
  readonly record: PropertyRecord;
  readonly commitHandler: InputEditorCommitHandler;
}

/** A field for one value at a place of the page. */
export function InputEditorPopup({ record, commitHandler, ...popup }: InputEditorPopupProps) {
  return (
    <PlacedPopup {...popup} moveFocus aria-label={record.property.displayLabel} className="uifw-popup-box">
      <PropertyRecordEditor
        propertyRecord={record}
        editorSystem="new"
        onCommit={commitHandler.handleCommit}
        onCancel={popup.onCancel}
        setFocus
      />
    </PlacedPopup>
  );
}
