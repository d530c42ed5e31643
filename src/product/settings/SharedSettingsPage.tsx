/*
 * Shows the editable settings of a project or an organisation by group, and saves each edit at
 * once. The page keeps the groups itself but puts the values into a shared store, from which each
 * row picks its own. A save answers with the values of the scope, which replace those in the
 * store, so that controls and notes follow without another read. In the project scope a row also
 * looks at the organisation's value, which counts where the project has none, and at the reader's
 * own preference.
 */
import { useEffect, useState } from "react";
import { SETTING_CHANGES_NAME, type Setting, type SettingChange, type SettingGroup } from "#common/host/Setting.ts";
import { isRecord } from "#core/json/isRecord.ts";
import { formatTime } from "#product/home/formatTime.ts";
import { LumaroIpcApp } from "#product/ipc/LumaroIpcApp.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";
import { appStateSelectors, useAppState } from "#product/state/useAppState.ts";
import { type SettingsScope, useSharedSettings } from "#product/state/useSharedSettings.ts";
import { text } from "#product/texts.ts";
import { SettingsItem } from "#ui/framework/settings/SettingsItem.tsx";
import { Alert } from "#ui/kit/frame/Alert.tsx";
import { Button } from "#ui/kit/input/Button.tsx";
import { savePreference, useOwnPreferences } from "./preferences.ts";
import { SettingEditor } from "./SettingEditor.tsx";
import { type EditableSetting, listEditableSettings, localize, writeValue } from "./settingForms.ts";
import "./SharedSettingsPage.css";

const { ipcCall } = LumaroIpcApp;
const read = { project: ipcCall.getProjectSettings, organization: ipcCall.getOrganizationSettings };
const save = { project: ipcCall.saveProjectSettings, organization: ipcCall.saveOrganizationSettings };
const canWrite = {
  project: appStateSelectors.canWriteProjectSettings,
  organization: appStateSelectors.canWriteOrganizationSettings,
};

/** What counts for everybody in the chosen project, or in its organisation. Each change is shared at once. */
export function SharedSettingsPage({ scope }: { readonly scope: SettingsScope }) {
  const [groups, setGroups] = useState<readonly SettingGroup[]>([]);
  const [failure, setFailure] = useState<string>();
  const isWritable = useAppState(canWrite[scope]);
  const name = useAppState(({ daxel, organization }) => (scope === "project" ? daxel : organization)?.name);
  useEffect(() => {
    // The cleanup clears this when the scope changes or the page goes away, so values that arrive
    // late don't replace newer ones in the store.
    let isShown = true;
    const load = async () => {
      setGroups(await ipcCall.getSettingGroups());
      // Others may have changed them since the project was opened.
      const values = await read[scope]();
      if (isShown) useSharedSettings.setState({ [scope]: values });
    };
    load().catch((error: unknown) => setFailure(text("shared.notRead", { reason: reportFailure(error) })));
    return () => {
      isShown = false;
    };
  }, [scope]);
  // Handles its own errors, so the rows can call it without waiting or catching. After a failure
  // the store keeps the old values and the alert gives the reason; the next success removes that
  // alert.
  const change = async (settingName: string, value: Setting) => {
    try {
      // The user is read when the save happens, as a hook can't be called in here. Without a user
      // the name is `undefined`.
      const values = await save[scope]({ [settingName]: value }, useAppState.getState().user?.displayName);
      useSharedSettings.setState({ [scope]: values });
      setFailure(undefined);
    } catch (error) {
      setFailure(text("shared.notSaved", { reason: reportFailure(error) }));
    }
  };
  // Groups without an editable setting are dropped before they are counted. If two groups arrive
  // and one has nothing to edit, the other appears without a heading.
  const editable = groups
    .map((group) => ({ group, settings: listEditableSettings(group) }))
    .filter(({ settings }) => settings.length > 0);
  return (
    <div className="uifw-settings-page shared-settings">
      <p>{text(`shared.${isWritable ? "canChange" : "onlyRead"}.${scope}`, { name })}</p>
      {failure && (
        <Alert type="negative" onClose={() => setFailure(undefined)}>
          {failure}
        </Alert>
      )}
      {editable.map(({ group: { schemaPrefix, title }, settings }) => (
        <section key={schemaPrefix}>
          {editable.length > 1 && <h2>{localize(title) ?? schemaPrefix}</h2>}
          {settings.map((setting) => (
            <SharedSetting
              key={setting.name}
              setting={setting}
              scope={scope}
              onChange={isWritable ? (value) => change(setting.name, value) : undefined}
            />
          ))}
        </section>
      ))}
    </div>
  );
}

interface SharedSettingProps {
  readonly setting: EditableSetting;
  readonly scope: SettingsScope;
  /** `null` takes the value away. Absent for people who may only read it. */
  readonly onChange?: (value: Setting) => void;
}

/**
 * Joins the editor of one setting with the notes about its origin. Without `onChange` there is no
 * reset and the editor is disabled.
 */
function SharedSetting({ setting, scope, onChange }: SharedSettingProps) {
  const { name, definition } = setting;
  // `undefined` means that this scope sets nothing. `false` and 0 are values like others, so the
  // reset is offered for them, too.
  const value = useSharedSettings((state) => state[scope][name]);
  // Only a project inherits. In the organisation's scope this stays `undefined`, and the editor
  // falls back to the default of the setting.
  const inherited = useSharedSettings(({ organization }) => (scope === "project" ? organization[name] : undefined));
  return (
    <SettingsItem
      title={localize(definition.title) ?? name}
      description={localize(definition.description)}
      keywords={definition.enumTitles?.map((title) => localize(title) ?? "")}
      onReset={onChange && value !== undefined ? () => onChange(null) : undefined}
      settingUi={
        <>
          <SettingEditor setting={setting} value={value} inherited={inherited} onChange={onChange} />
          <SettingOrigin setting={setting} scope={scope} />
        </>
      }
    />
  );
}

/** Says who has set the value, whose counts without it, and what the reader has chosen instead. */
function SettingOrigin({ setting, scope }: Omit<SharedSettingProps, "onChange">) {
  const { name } = setting;
  const organizationName = useAppState(({ organization }) => organization?.name);
  // The record of changes lies among the values under a name of its own, so both come from the
  // same scope.
  const { [name]: value, [SETTING_CHANGES_NAME]: changes } = useSharedSettings((state) => state[scope]);
  const inherited = useSharedSettings(({ organization }) => organization[name]);
  const own = useOwnPreferences(({ values }) => values?.[name]) as Setting | undefined;
  // Without a record of changes, or without an entry for this setting, the note on who set it is
  // left out.
  const change = isRecord(changes) ? (changes[name] as unknown as SettingChange | undefined) : undefined;
  // What counts before the reader's own choice. With nothing in the project, 5 in the organisation
  // and 7 chosen by the reader, this is 5: one note says that 5 is inherited, another that the
  // reader uses 7.
  const counting = value ?? inherited;
  const notes: string[] = [];
  if (value !== undefined && change)
    notes.push(text("shared.setBy", { user: change.user ?? text("shared.somebody"), time: formatTime(change.time) }));
  // A project value of 3 over the organisation's 5 gives the note that it overrides 5. If both are
  // 5 there is nothing to say.
  if (scope === "project" && inherited !== undefined && inherited !== value)
    notes.push(
      text(value === undefined ? "shared.inherited" : "shared.overrides", {
        organization: organizationName,
        value: writeValue(setting, inherited),
      }),
    );
  // The button saves `null`, which clears the reader's own value in the store at once, so its note
  // disappears without waiting for the root.
  return (
    <>
      {notes.length > 0 && <p className="uifw-settings-note">{notes.join(" ")}</p>}
      {own !== undefined && scope === "project" && counting !== undefined && own !== counting && (
        <p className="uifw-settings-note">
          {text("shared.own", { value: writeValue(setting, own) })}{" "}
          <Button size="small" onClick={() => savePreference(name, null)}>
            {text("shared.follow")}
          </Button>
        </p>
      )}
    </>
  );
}
