import type { Setting } from "#common/host/Setting.ts";
import { text } from "#product/texts.ts";
import { ToggleSwitch } from "#ui/kit/input/Checkbox.tsx";
import { Select } from "#ui/kit/input/Select.tsx";
import { NumberField, TextField } from "./CommittedField.tsx";
import { type EditableSetting, localize, writeValue } from "./settingForms.ts";
import { WorkspaceDbListValueEditor } from "./WorkspaceDbListValueEditor.tsx";

export interface SettingEditorProps {
  readonly setting: EditableSetting;
  /** What is set here; `undefined` when nothing is. */
  readonly value: Setting | undefined;
  /** What counts while nothing is set here, if not the default of the setting. */
  readonly inherited?: Setting;
  /** `null` takes the value away. Without this the value is only shown. */
  readonly onChange?: (value: Setting) => void;
}

/** The choice that leaves it to others. */
const unset = "";

/** The control that suits what a setting can be. */
export function SettingEditor({ setting, value, inherited, onChange }: SettingEditorProps) {
  const { definition, kind, name } = setting;
  const label = localize(definition.title) ?? name;
  const fallback = inherited ?? definition.default;
  const shown = value ?? fallback;
  const common = { label, disabled: !onChange, onChange: (changed: Setting) => onChange?.(changed) };
  switch (kind) {
    case "choice": {
      const none = fallback ? text("shared.default", { value: writeValue(setting, fallback) }) : text("shared.notSet");
      return (
        <div className="uifw-settings-line">
          <Select<Setting>
            options={[
              { value: unset, label: none },
              ...(definition.enum ?? []).map((choice) => ({ value: choice, label: writeValue(setting, choice) })),
            ]}
            value={value ?? unset}
            disabled={!onChange}
            onChange={(choice) => onChange?.(choice === unset ? null : choice)}
            triggerProps={{ "aria-label": label }}
          />
        </div>
      );
    }
    case "switch":
      return (
        <ToggleSwitch
          label={label}
          checked={shown === true}
          disabled={!onChange}
          onChange={({ target }) => onChange?.(target.checked)}
        />
      );
    case "number":
      return (
        <NumberField
          {...common}
          value={typeof shown === "number" ? shown : undefined}
          minimum={definition.minimum}
          maximum={definition.maximum}
          isInteger={definition.type === "integer"}
        />
      );
    case "text":
      return <TextField {...common} value={typeof shown === "string" ? shown : ""} />;
    case "databases":
      return <WorkspaceDbListValueEditor {...common} value={Array.isArray(shown) ? shown : []} />;
  }
}
