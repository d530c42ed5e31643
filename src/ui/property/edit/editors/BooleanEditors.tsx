/*
 * Edits a boolean with a checkbox or a switch, both fed by `useBox`, where a click changes the
 * value and ends the edit.
 */
import { Checkbox, ToggleSwitch } from "#ui/kit/input/Checkbox.tsx";
import type { EditorMetadata, EditorProps } from "#ui/property/edit/EditorSpec.ts";
import type { BooleanEditorValue } from "#ui/property/edit/EditorValue.ts";

type BooleanEditorProps = EditorProps<EditorMetadata, BooleanEditorValue>;

export function BooleanEditor(props: BooleanEditorProps) {
  // `value` is an object, so only a missing one counts here; a merged value that holds `false` is
  // drawn as unchecked.
  return <Checkbox {...useBox(props)} indeterminate={props.metadata.isMerged && !props.value} />;
}

export function ToggleEditor(props: BooleanEditorProps) {
  return <ToggleSwitch {...useBox(props)} size={props.size} />;
}

function useBox({ value, onChange, commit, disabled, id, label }: BooleanEditorProps) {
  return {
    id,
    disabled,
    "aria-label": label,
    checked: value?.value ?? false,
    onChange: ({ target }: React.ChangeEvent<HTMLInputElement>) => {
      onChange({ value: target.checked });
      commit?.();
    },
  };
}
