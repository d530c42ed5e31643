import { useRef, useState } from "react";
import { UiComponents } from "#ui/property/UiComponents.ts";
import { findFault } from "./constraints.ts";
import type { EditorMetadata } from "./EditorSpec.ts";
import { areEqual, type EditorValue } from "./EditorValue.ts";

export interface CommittableValueOptions {
  readonly metadata: EditorMetadata;
  /** Another one takes the place of what is typed. */
  readonly initialValue: EditorValue | undefined;
  readonly onCommit: (value: EditorValue | undefined) => void;
  /** Absent for an editor that stays open. */
  readonly onCancel?: () => void;
  /** Whether each change counts at once, as long as it can be kept. */
  readonly shouldCommitOnChange?: boolean;
}

/** Keeps a value while it is edited. What can't be kept isn't committed: `fault` says why, and the text stays. */
export function useCommittableValue({
  metadata,
  initialValue,
  onCommit,
  onCancel,
  shouldCommitOnChange,
}: CommittableValueOptions) {
  const { translate } = UiComponents.useTranslation();
  const [value, setValue] = useState(initialValue);
  const [source, setSource] = useState(initialValue);
  const [fault, setFault] = useState<string>();
  /** Editors change and commit in one turn, before the next drawing. */
  const latest = useRef(value);
  /** After Enter or Escape the focus leaves too, which is no second end. */
  const isOver = useRef(false);
  if (!areEqual(source, initialValue)) {
    setSource(initialValue);
    setValue(initialValue);
    setFault(undefined);
    latest.current = initialValue;
  }
  const change = (next: EditorValue | undefined) => {
    latest.current = next;
    isOver.current = false;
    setValue(next);
    setFault(undefined);
  };
  return {
    value,
    fault,
    change: (next: EditorValue | undefined) => {
      change(next);
      if (!shouldCommitOnChange || findFault(metadata, next)) return;
      isOver.current = true;
      onCommit(next);
    },
    begin: () => {
      isOver.current = false;
    },
    commit: () => {
      if (isOver.current) return;
      const found = findFault(metadata, latest.current);
      setFault(found && translate(`editor.${found.name}`, { ...found }));
      if (found) return;
      isOver.current = true;
      onCommit(latest.current);
    },
    /** Returns whether there was anything to end: a change, or the editor itself. */
    cancel: () => {
      const isChanged = !areEqual(latest.current, initialValue);
      change(initialValue);
      isOver.current = true;
      onCancel?.();
      return isChanged || onCancel !== undefined;
    },
  };
}
