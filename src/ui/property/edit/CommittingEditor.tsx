/*
 * Joins the state of an edit to the controls that change and end it. useCommittableValue holds the
 * value, EditorFrame turns keys and focus into begin, commit and cancel, and EditorRenderer draws
 * the editor and reports changes. The renderer gets commit and cancel as well, so an editor can
 * end the edit itself.
 */
import type { ReactNode } from "react";
import { EditorFrame, type EditorFrameProps } from "./EditorFrame.tsx";
import { EditorRenderer } from "./EditorRenderer.tsx";
import type { EditorMetadata, EditorProps } from "./EditorSpec.ts";
import type { EditorValue } from "./EditorValue.ts";
import { type CommittableValueOptions, useCommittableValue } from "./useCommittableValue.ts";

export interface CommittingEditorProps
  extends Pick<EditorProps, "disabled" | "size" | "id" | "label">,
    Pick<EditorFrameProps, "onClick" | "setFocus">,
    Pick<CommittableValueOptions, "onCancel" | "shouldCommitOnChange"> {
  readonly metadata: EditorMetadata;
  readonly initialValue?: EditorValue;
  /**
   * May get undefined, which EditorInterop.convertToPrimitiveValue turns into an empty value.
   */
  readonly onCommit: (value: EditorValue | undefined) => void;
  /** Why the value wasn't taken by who got it. */
  readonly statusMessage?: ReactNode;
}

/** Edits a value until people press Enter or go elsewhere, which keeps it, or Escape, which doesn't. */
export function CommittingEditor({
  metadata,
  initialValue,
  onCommit,
  onCancel,
  onClick,
  setFocus,
  statusMessage,
  shouldCommitOnChange,
  ...editorProps
}: CommittingEditorProps) {
  const options = { metadata, initialValue, onCommit, onCancel, shouldCommitOnChange };
  // A fault found here hides the status message of the caller, as there is one place for both.
  const { value, fault, change, begin, commit, cancel } = useCommittableValue(options);
  return (
    <EditorFrame commit={commit} cancel={cancel} onBegin={begin} onClick={onClick} setFocus={setFocus}>
      <EditorRenderer
        {...editorProps}
        metadata={metadata}
        value={value}
        onChange={change}
        commit={commit}
        cancel={cancel}
        statusMessage={fault ?? statusMessage}
      />
    </EditorFrame>
  );
}
