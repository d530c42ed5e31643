import type { Setting, SettingDefinition, SettingGroup } from "#common/host/Setting.ts";
import { DaxelLumaroLocalization } from "#localization/DaxelLumaroLocalization.ts";

/** A setting that people can change in a form. */
export interface EditableSetting {
  /** The full name: the prefix of its group, a slash and its key. */
  readonly name: string;
  readonly definition: SettingDefinition;
  readonly kind: "choice" | "switch" | "number" | "text" | "databases";
}

const databases = "workspace/databases";

/** The settings of a group for which there is a control, in their order. */
export function listEditableSettings({ schemaPrefix, settingDefs = {} }: SettingGroup): EditableSetting[] {
  return Object.entries(settingDefs).flatMap(([key, definition]) => {
    const kind = findKind(definition);
    return kind ? { name: `${schemaPrefix}/${key}`, definition, kind } : [];
  });
}

function findKind({ type, enum: values, extends: base }: SettingDefinition): EditableSetting["kind"] | undefined {
  if (values) return "choice";
  switch ([type].flat()[0]) {
    case "boolean":
      return "switch";
    case "integer":
    case "number":
      return "number";
    case "string":
      return "text";
    case "array":
      return base === databases ? "databases" : undefined;
    default:
      return undefined;
  }
}

/** A title or description as people read it. */
export function localize(title: string | undefined): string | undefined {
  return title && (DaxelLumaroLocalization.instance?.getLocalizedKeys(title) ?? title);
}

/** Returns the text that people read for a value. */
export function writeValue({ definition }: EditableSetting, value: Setting): string {
  const index = definition.enum?.indexOf(value) ?? -1;
  const title = index < 0 ? undefined : localize(definition.enumTitles?.[index]);
  return title ?? (typeof value === "string" ? value : JSON.stringify(value));
}
