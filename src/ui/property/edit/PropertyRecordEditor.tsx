import type { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import { CommittingEditor, type CommittingEditorProps } from "./CommittingEditor.tsx";
import { EditorInterop } from "./EditorInterop.ts";
import { areEqual } from "./EditorValue.ts";
import { EditorContainer } from "./legacy/EditorContainer.tsx";
import type { PropertyUpdatedArgs } from "./legacy/PropertyEditor.ts";

/** "new" edits plain values by the editors registered around; "legacy" edits whole records by those of their types. */
export type EditorSystem = "new" | "legacy";

export interface PropertyRecordEditorProps
  extends Pick<
    CommittingEditorProps,
    "onCancel" | "onClick" | "setFocus" | "size" | "statusMessage" | "shouldCommitOnChange"
  > {
  readonly propertyRecord: PropertyRecord;
  readonly onCommit: (args: PropertyUpdatedArgs) => void;
  readonly editorSystem?: EditorSystem;
}

/** Edits a record. The new value is that of the arguments of `onCommit`; the record stays as it is. */
export function PropertyRecordEditor({
  propertyRecord,
  onCommit,
  editorSystem = "legacy",
  size,
  statusMessage,
  ...props
}: PropertyRecordEditorProps) {
  const { metadata, value } = editorSystem === "new" ? EditorInterop.getMetadataAndValue(propertyRecord) : {};
  if (!metadata) return <EditorContainer {...props} propertyRecord={propertyRecord} onCommit={onCommit} />;
  const { property, isDisabled, isReadonly } = propertyRecord;
  return (
    <CommittingEditor
      {...props}
      id={property.name}
      label={property.displayLabel}
      size={size}
      disabled={isDisabled || isReadonly}
      metadata={metadata}
      initialValue={value}
      statusMessage={statusMessage}
      onCommit={(newValue) => {
        // What the editor writes may be less than what the record has.
        const isSame = areEqual(newValue, value);
        onCommit({
          propertyRecord,
          newValue: isSame ? propertyRecord.value : EditorInterop.convertToPrimitiveValue(newValue),
        });
      }}
    />
  );
}
