/*
 * Edits text in a single line or in a box that opens from a button, and shows values that have no
 * editor as read-only text. The two helpers at the end are shared with the number and choice
 * editors: one gives the words for differing values, the other selects a field's content on focus.
 * Typing goes out through onChange at once; the box adds a commit when it closes, whether or not
 * its text has changed.
 */
import type { FocusEvent } from "react";
import { Button } from "#ui/kit/input/Button.tsx";
import { Textarea, TextInput } from "#ui/kit/input/Input.tsx";
import { Popover } from "#ui/kit/overlay/Popover.tsx";
import type { EditorMetadata, EditorProps } from "#ui/property/edit/EditorSpec.ts";
import { getTextValue, type TextEditorValue } from "#ui/property/edit/EditorValue.ts";
import { UiComponents } from "#ui/property/UiComponents.ts";

type TextEditorProps = EditorProps<EditorMetadata, TextEditorValue>;

export function TextEditor({ metadata, value, onChange, size, disabled, id, label }: TextEditorProps) {
  return (
    <TextInput
      id={id}
      aria-label={label}
      size={size}
      disabled={disabled}
      minLength={metadata.constraints?.minimumLength}
      maxLength={metadata.constraints?.maximumLength}
      placeholder={useMergedText(metadata)}
      value={value?.value ?? ""}
      onFocus={selectText}
      onChange={({ target }) => onChange({ value: target.value })}
    />
  );
}

/** A text of several lines, in a box of its own. */
export function TextAreaEditor({ metadata, value, onChange, commit, size, disabled, id, label }: TextEditorProps) {
  const text = value?.value ?? "";
  // Appears on the button only. The box gets the plain text, so these words cannot be edited or
  // saved by accident.
  const mergedText = useMergedText(metadata);
  return (
    <Popover
      aria-label={label}
      onVisibleChange={(isVisible) => !isVisible && commit?.()}
      content={
        <Textarea
          aria-label={label}
          maxLength={metadata.constraints?.maximumLength}
          value={text}
          onChange={({ target }) => onChange({ value: target.value })}
        />
      }
    >
      <Button id={id} size={size} disabled={disabled} className="components-editor-button">
        {text || mergedText || "…"}
      </Button>
    </Popover>
  );
}

/** Shows a value that nothing can edit. */
export function FallbackEditor({ metadata, value, size, disabled, id, label }: EditorProps) {
  // May stand as the field's value here, unlike in the other fields, because the field is
  // read-only and reports no changes.
  const mergedText = useMergedText(metadata);
  return (
    <TextInput
      readOnly
      id={id}
      aria-label={label}
      size={size}
      disabled={disabled}
      value={getTextValue(value) ?? mergedText ?? ""}
    />
  );
}

/**
 * Says that the values differ. In fields it stands in place of a text, never as one: it would be saved with what people
 * add to it.
 */
export function useMergedText({ isMerged }: EditorMetadata): string | undefined {
  const { translate } = UiComponents.useTranslation();
  // Undefined leaves a placeholder out altogether.
  return isMerged ? translate("property.differs") : undefined;
}

export function selectText({ currentTarget }: FocusEvent<HTMLInputElement>): void {
  // With the old content selected, the first key typed replaces it.
  currentTarget.select();
}
