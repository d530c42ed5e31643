/*
 * Runs one edit of a property record from start to finish. It makes the editor for the record,
 * shows that editor's component inside an EditorFrame, and connects the frame's commit and cancel
 * to it. A commit from the frame asks the component for its value and hands it to `save`, while a
 * component that commits by itself calls `save` directly. `save` has the value validated, then
 * committed, and only then tells the owner. A ref shared by these callbacks marks an edit that has
 * ended, and a refusal opens it again and shows a message under the editor.
 */
import { useCallback, useMemo, useRef, useState } from "react";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import type { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import type { PropertyValue } from "#frontend/property/PropertyValue.ts";
import { StatusMessage } from "#ui/kit/input/StatusMessage.tsx";
import { EditorFrame, type EditorFrameProps } from "#ui/property/edit/EditorFrame.tsx";
import { UiComponents } from "#ui/property/UiComponents.ts";
import type { PropertyEditorBase, PropertyEditorProps, PropertyUpdatedArgs, TypeEditor } from "./PropertyEditor.ts";
import { createPropertyEditor } from "./PropertyEditorManager.ts";
import { shouldCommit } from "./shouldCommit.ts";

export interface EditorContainerProps
  extends Pick<PropertyEditorProps, "className" | "style" | "shouldCommitOnChange" | "decoration">,
    Pick<EditorFrameProps, "onClick" | "setFocus" | "title"> {
  readonly propertyRecord: PropertyRecord;
  /**
   * Called after both steps of the editor have accepted the value, and not at all when
   * `shouldCommit` finds nothing to commit.
   */
  readonly onCommit: (args: PropertyUpdatedArgs) => void;
  /** Called also when people end without having changed anything. */
  readonly onCancel?: () => void;
  /** Keeps the edit open when the focus leaves. */
  readonly ignoreEditorBlur?: boolean;
}

/** Edits a record by the editor that is registered for it. */
export function EditorContainer({
  propertyRecord,
  onCommit,
  onCancel,
  onClick,
  setFocus,
  title,
  ignoreEditorBlur = false,
  ...editorProps
}: EditorContainerProps) {
  const { translate } = UiComponents.useTranslation();
  // The editor is kept for as long as the record is the same object. A new record object makes a
  // new editor, which takes its parameters from that record before it is first shown.
  const editor = useMemo(() => {
    const { property } = propertyRecord;
    const made = createPropertyEditor(property.typename, property.editor?.name);
    made.applyEditorParams(property, propertyRecord);
    return made;
  }, [propertyRecord]);
  const [fault, setFault] = useState<string>();
  // Set as soon as a commit starts or the edit is cancelled, so that a blur that follows Enter or
  // Escape doesn't commit again. It is a ref because the next event may come before a render.
  const isOver = useRef(false);
  const component = useRef<TypeEditor>(undefined);
  // The last component stays in use when it is gone: what was typed is then committed.
  const keepComponent = useCallback((next: TypeEditor | null) => {
    if (next) component.current = next;
  }, []);

  // Ends without a commit by way of `onCancel` when `shouldCommit` turns the new value down
  // against the record's own.
  const save = async (newValue: PropertyValue) => {
    if (!shouldCommit(propertyRecord.value, newValue)) return onCancel?.();
    // Validation comes first, so a value that it refuses never reaches `commitValue`. The first
    // refusal ends the loop, lets people commit again, and leaves `onCommit` uncalled.
    for (const step of ["validateValue", "commitValue"] as const) {
      const { encounteredError, errorMessage } = await editor[step](newValue, propertyRecord);
      if (!encounteredError) continue;
      isOver.current = false;
      return setFault(errorMessage ?? translate("editor.refused"));
    }
    setFault(undefined);
    onCommit({ propertyRecord, newValue });
  };
  const commit = async () => {
    if (isOver.current) return;
    isOver.current = true;
    // The flag is already set here, since reading the value is asynchronous and a second commit
    // could start in the meantime.
    const newValue = await component.current?.getPropertyValue();
    if (newValue) return save(newValue);
    // Without a value the edit goes on: the flag is cleared for the next attempt, and the
    // component's own reason is shown if it gives one.
    isOver.current = false;
    setFault(component.current?.getFault?.() ?? translate("editor.refused"));
  };
  const { Editor } = editor;
  return (
    <EditorFrame
      title={title}
      setFocus={setFocus}
      onClick={onClick}
      onBegin={() => {
        isOver.current = false;
      }}
      commit={() => void commit().catch(UnexpectedErrors.handle)}
      cancel={() => {
        isOver.current = true;
        onCancel?.();
        return true;
      }}
      ignoredKeys={getIgnoredKeys(editor, ignoreEditorBlur)}
      letsKeysThrough={!editor.containerStopsKeydownPropagation}
    >
      <Editor
        {...editorProps}
        ref={keepComponent}
        propertyRecord={propertyRecord}
        setFocus={setFocus}
        onCommit={({ newValue }) => void save(newValue).catch(UnexpectedErrors.handle)}
        onCancel={onCancel}
      />
      {fault !== undefined && (
        <StatusMessage status="negative" role="alert">
          {fault}
        </StatusMessage>
      )}
    </EditorFrame>
  );
}

/**
 * Lists what the frame must leave to the editor. With all getters at their default of true the
 * list is empty, and `ignoresBlur` then makes it just "Blur".
 */
function getIgnoredKeys(editor: PropertyEditorBase, ignoresBlur: boolean): EditorFrameProps["ignoredKeys"] {
  return [
    ...(editor.containerHandlesEnter ? [] : ["Enter" as const]),
    ...(editor.containerHandlesEscape ? [] : ["Escape" as const]),
    ...(editor.containerHandlesTab ? [] : ["Tab" as const]),
    ...(editor.containerHandlesBlur && !ignoresBlur ? [] : ["Blur" as const]),
  ];
}
