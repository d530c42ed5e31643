/*
 * Edits a record through the renderer for plain values, and falls back to the text editor when
 * EditorInterop has no metadata for the record. The record is translated into metadata and a value
 * on the way in, and the edited value is converted back to a property value on the way out. What
 * is typed lives both in state, for rendering, and in a ref, for reading it at once.
 */
import { useRef, useState } from "react";
import { findFault } from "#ui/property/edit/constraints.ts";
import { EditorInterop } from "#ui/property/edit/EditorInterop.ts";
import { EditorRenderer } from "#ui/property/edit/EditorRenderer.tsx";
import type { PropertyEditorMetadata } from "#ui/property/edit/EditorSpec.ts";
import { areEqual, type EditorValue } from "#ui/property/edit/EditorValue.ts";
import { UiComponents } from "#ui/property/UiComponents.ts";
import { PropertyEditorBase, type PropertyEditorProps, type PropertyRecordEditorProps } from "./PropertyEditor.ts";
import { TextEditor } from "./TextPropertyEditor.tsx";
import { useFieldEditor } from "./useFieldEditor.ts";

/** Edits records by the editors of plain values. Serves all types that none is registered for. */
export class InteropPropertyEditor extends PropertyEditorBase {
  readonly Editor = InteropEditor;
}

function InteropEditor(props: PropertyEditorProps) {
  // Without a record there is nothing to edit, and the components below rely on having one.
  if (!props.propertyRecord) return null;
  const { metadata, value } = EditorInterop.getMetadataAndValue(props.propertyRecord);
  if (!metadata) return <TextEditor {...props} />;
  return <ValueEditor {...props} propertyRecord={props.propertyRecord} metadata={metadata} initialValue={value} />;
}

interface ValueEditorProps extends PropertyRecordEditorProps {
  readonly metadata: PropertyEditorMetadata;
  readonly initialValue: EditorValue | undefined;
}

function ValueEditor({ metadata, initialValue, ...props }: ValueEditorProps) {
  const { propertyRecord, onCommit, onCancel, shouldCommitOnChange } = props;
  const { translate } = UiComponents.useTranslation();
  const [value, setValue] = useState(initialValue);
  // Holds the newest value before the next render, so a commit in the same event doesn't read the
  // old state.
  const latest = useRef(value);
  // An unchanged value gives back the record's own property value instead of a converted copy, so
  // nothing is lost by converting it there and back.
  const toPropertyValue = () =>
    areEqual(latest.current, initialValue)
      ? propertyRecord.value
      : EditorInterop.convertToPrimitiveValue(latest.current);
  const element = useFieldEditor<HTMLDivElement>(
    props,
    () => (findFault(metadata, latest.current) ? undefined : toPropertyValue()),
    () => {
      // The fault's name picks the translated message, and its fields fill the message in.
      const fault = findFault(metadata, latest.current);
      return fault && translate(`editor.${fault.name}`, { ...fault });
    },
  );
  // Does nothing while the value breaks a constraint, so a commit on each change skips the faulty
  // values in between.
  const commit = () => {
    if (!findFault(metadata, latest.current)) onCommit?.({ propertyRecord, newValue: toPropertyValue() });
  };
  const { displayLabel, name } = propertyRecord.property;
  return (
    <div ref={element} className="components-editor-frame">
      <EditorRenderer
        id={name}
        label={displayLabel}
        size="small"
        disabled={propertyRecord.isDisabled || propertyRecord.isReadonly}
        metadata={metadata}
        value={value}
        onChange={(next) => {
          // The ref must be set before `commit`, which reads it and not the state.
          latest.current = next;
          setValue(next);
          if (shouldCommitOnChange) commit();
        }}
        commit={commit}
        cancel={onCancel}
      />
    </div>
  );
}
