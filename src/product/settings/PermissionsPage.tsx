/*
 * Shows the permissions that `callRoot` reports as switches, one for each key of the record, and
 * sends back just the one that was changed. Until the first answer the record is empty, and so is
 * the list.
 */
import { useEffect, useState } from "react";
import { DaxelLumaroLocalization } from "#localization/DaxelLumaroLocalization.ts";
import { LumaroIpcApp } from "#product/ipc/LumaroIpcApp.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";
import { text } from "#product/texts.ts";
import { SettingsItem } from "#ui/framework/settings/SettingsItem.tsx";
import { ToggleSwitch } from "#ui/kit/input/Checkbox.tsx";

const { callRoot } = LumaroIpcApp;

/** What the startup app may use of the machine. People answered that when it first asked, and can take it back here. */
export function PermissionsPage() {
  const [permissions, setPermissions] = useState<Readonly<Record<string, boolean>>>({});
  useEffect(() => {
    callRoot.getUserPermissions().then(setPermissions, reportFailure);
  }, []);
  // Reads the whole record again after the save, so the switches show what is stored and not what
  // was clicked. If the save fails, the state stays as it was and the caller reports the error.
  const change = async (permission: string, isGranted: boolean) => {
    await callRoot.saveUserPermissions({ [permission]: isGranted });
    setPermissions(await callRoot.getUserPermissions());
  };
  // Has the same order as the `Object.entries` below, which finds its label by index. Sorting or
  // filtering one of them alone would put labels beside the wrong switches.
  const labels = Object.keys(permissions).map((permission) =>
    DaxelLumaroLocalization.translate(`DaxelLumaro:permissionDialog.${permission}`),
  );
  return (
    <div className="uifw-settings-page">
      <SettingsItem
        title={text("permissions.title")}
        description={text("permissions.description")}
        keywords={labels}
        settingUi={
          <div className="uifw-settings-switches">
            {Object.entries(permissions).map(([permission, isGranted], index) => (
              <ToggleSwitch
                key={permission}
                label={labels[index]}
                checked={isGranted}
                onChange={({ target }) => void change(permission, target.checked).catch(reportFailure)}
              />
            ))}
          </div>
        }
      />
    </div>
  );
}
