/*
 * Shows each listed database with a field for its version and a switch for its prefetch. It holds
 * no state: an edit builds a new list with one entry replaced and hands all of it to `onChange`,
 * and the display follows once the new `value` comes in.
 */
import type { Setting } from "#common/host/Setting.ts";
import { isRecord } from "#core/json/isRecord.ts";
import { text } from "#product/texts.ts";
import { ToggleSwitch } from "#ui/kit/input/Checkbox.tsx";
import { TextField } from "./CommittedField.tsx";

/**
 * Edits spread the old entry first, so keys that aren't shown here are kept.
 */
type Entry = Readonly<Record<string, Setting | undefined>>;

export interface WorkspaceDbListValueEditorProps {
  readonly label: string;
  readonly value: readonly Setting[];
  readonly disabled?: boolean;
  readonly onChange: (value: Setting) => void;
}

/**
 * The databases with shared resources that a setting lists. They are added when they are published; here their version can
 * be chosen.
 */
export function WorkspaceDbListValueEditor({ label, value, disabled, onChange }: WorkspaceDbListValueEditorProps) {
  if (value.length === 0) return <p>{text("shared.databases.none")}</p>;
  // `with` returns a copy, so the caller's list stays untouched: index 1 of [a, b, c] gives [a,
  // entry, c].
  const change = (index: number, entry: Entry) => onChange(value.with(index, entry));
  return (
    <ul className="shared-settings-databases" aria-label={label}>
      {value.map((item, index) => {
        // An item that is no record counts as an empty entry but keeps its place, so the indexes
        // still fit `value`.
        const entry: Entry = isRecord(item) ? (item as Entry) : {};
        const { containerId, dbName, version, prefetch } = entry;
        return (
          <li key={`${containerId}/${dbName}`}>
            <strong>{String(dbName ?? containerId)}</strong>
            <span>{text("shared.databases.version")}</span>
            <TextField
              label={text("shared.databases.version")}
              value={String(version ?? "")}
              disabled={disabled}
              onChange={(typed) => change(index, { ...entry, version: typed || undefined })}
            />
            <ToggleSwitch
              label={text("shared.databases.prefetch")}
              checked={prefetch === true}
              disabled={disabled}
              onChange={({ target }) => change(index, { ...entry, prefetch: target.checked })}
            />
          </li>
        );
      })}
    </ul>
  );
}
