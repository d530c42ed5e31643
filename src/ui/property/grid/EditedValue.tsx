import { useLayoutEffect, useRef, useState } from "react";
import type { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import { isPrimitiveValue, type PropertyValue } from "#frontend/property/PropertyValue.ts";
import { useDelayed } from "#ui/kit/foundation/lifecycleHooks.ts";
import { ProgressLinear } from "#ui/kit/progress/ProgressBar.tsx";
import { type EditorSystem, PropertyRecordEditor } from "#ui/property/edit/PropertyRecordEditor.tsx";
import { getShownRecord, type PropertyEdit } from "./usePropertyEdits.ts";

export interface EditedValueProps {
  readonly edit: PropertyEdit;
  readonly rowHeight: number;
  readonly editorSystem: EditorSystem;
  readonly onCommit: (newValue: PropertyValue) => void;
  readonly onCancel: () => void;
}

/** The editor in a row. It shows that its value is being saved, and gets higher when it has something to say. */
export function EditedValue({ edit, rowHeight, editorSystem, onCommit, onCancel }: EditedValueProps) {
  const element = useRef<HTMLDivElement>(null);
  const editor = useEditorKey({ propertyRecord: edit.record, onCancel });
  const isSaving = edit.state === "saving";
  // Most values are saved at once.
  const isLate = useDelayed(isSaving, { delay: 200 });
  const lastRowHeight = useRef(rowHeight);
  useLayoutEffect(() => {
    // What the editor has to say may lie below all that people see.
    if (rowHeight > lastRowHeight.current) element.current?.scrollIntoView({ block: "nearest" });
    lastRowHeight.current = rowHeight;
  }, [rowHeight]);
  return (
    <div ref={element} className="components-edited-value">
      <PropertyRecordEditor
        key={editor.key}
        setFocus
        size="small"
        propertyRecord={getShownRecord(edit.record, edit)}
        editorSystem={editorSystem}
        statusMessage={edit.fault}
        onCommit={({ newValue }) => onCommit(newValue)}
        // What is being saved can't be called back: people see how it ends.
        onCancel={() => isSaving || editor.onCancel()}
      />
      {isSaving && isLate && <ProgressLinear size="small" />}
    </div>
  );
}

/** Returns a key for the editor of a record: another value makes another editor, and so does a cancelled edit. */
export function useEditorKey({
  propertyRecord: { value },
  onCancel,
}: {
  readonly propertyRecord: PropertyRecord;
  readonly onCancel?: () => void;
}): { readonly key: string; readonly onCancel: () => void } {
  const [count, setCount] = useState(1);
  return {
    key: `${isPrimitiveValue(value) ? JSON.stringify(value.value) : ""}-${count}`,
    onCancel: () => {
      setCount(count + 1);
      onCancel?.();
    },
  };
}
