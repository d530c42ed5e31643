import { type KeyboardEvent, type ReactNode, useEffect, useRef } from "react";
import { findFirstFocusableDescendant } from "#ui/kit/overlay/focus.ts";
import { EditorRenderer } from "./EditorRenderer.tsx";
import type { EditorMetadata, EditorProps } from "./EditorSpec.ts";
import type { EditorValue } from "./EditorValue.ts";
import { useCommitOnFocusOut } from "./useCommitOnFocusOut.ts";
import { useCommittableValue } from "./useCommittableValue.ts";

export interface CommittingEditorProps extends Pick<EditorProps, "disabled" | "size" | "id" | "label"> {
  readonly metadata: EditorMetadata;
  readonly initialValue?: EditorValue;
  readonly onCommit: (value: EditorValue | undefined) => void;
  readonly onCancel: () => void;
  readonly onClick?: () => void;
  /** Gives the editor the focus when it appears. */
  readonly setFocus?: boolean;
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
  setFocus = false,
  statusMessage,
  ...editorProps
}: CommittingEditorProps) {
  const element = useRef<HTMLDivElement>(null);
  const { value, fault, change, begin, commit, cancel } = useCommittableValue({
    metadata,
    initialValue,
    onCommit,
    onCancel,
  });
  const { onFocus, onBlur } = useCommitOnFocusOut(commit);
  useEffect(() => {
    if (!setFocus || !element.current) return;
    const control = findFirstFocusableDescendant(element.current);
    if (control && "focus" in control && typeof control.focus === "function") control.focus();
  }, [setFocus]);

  const pressKey = (event: KeyboardEvent<HTMLElement>) => {
    const target = event.target as HTMLElement;
    // Keys of a word that is being composed, and of boxes that the editor has opened, are theirs.
    const isOwn = !event.nativeEvent.isComposing && event.currentTarget.contains(target);
    if (!isOwn || event.defaultPrevented || event.currentTarget.querySelector('[aria-expanded="true"]')) return;
    if (event.key === "Escape") cancel();
    else if (event.key === "Enter" && target.matches("input")) commit();
    else return;
    event.preventDefault();
    event.stopPropagation();
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only hears what the editor in it leaves
    <div
      ref={element}
      role="presentation"
      className="components-committing-editor"
      onKeyDown={pressKey}
      onFocus={() => {
        onFocus();
        begin();
      }}
      onBlur={onBlur}
      onClick={onClick}
    >
      <EditorRenderer
        {...editorProps}
        metadata={metadata}
        value={value}
        onChange={change}
        commit={commit}
        cancel={cancel}
        statusMessage={fault ?? statusMessage}
      />
    </div>
  );
}
