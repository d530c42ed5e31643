/*
 * Reads one stored preference through `callRoot`, shows it as a switch, and writes it back when
 * people use the switch or the reset. The first answer also goes into a module variable that
 * outlives the component, so the restart hint is still right when the page is closed and opened
 * again.
 */
import { useEffect, useState } from "react";
import { FORCE_HIGH_PERFORMANCE_GPU_PREFERENCE_NAME } from "#common/host/preferenceNames.ts";
import { LumaroIpcApp } from "#product/ipc/LumaroIpcApp.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";
import { text } from "#product/texts.ts";
import { SettingsItem } from "#ui/framework/settings/SettingsItem.tsx";
import { ToggleSwitch } from "#ui/kit/input/Checkbox.tsx";
import { RestartHint } from "./RestartHint.tsx";

const { callRoot } = LumaroIpcApp;
/** What was chosen when the page first asked. Only a restart makes another choice count. */
let isInUse: boolean | undefined;

/** Whether the faster of two graphics cards draws. */
export function GraphicsSetting() {
  // `undefined` until the preferences have arrived. The switch is disabled until then, so nobody
  // changes a value that isn't known yet.
  const [isForced, setForced] = useState<boolean>();
  useEffect(() => {
    const show = (preferences: Readonly<Record<string, unknown>>) => {
      const isChosen = preferences[FORCE_HIGH_PERFORMANCE_GPU_PREFERENCE_NAME] === true;
      // Only the first answer is kept. With `false` first and `true` chosen later the hint is due;
      // choosing `false` again takes it away.
      isInUse ??= isChosen;
      setForced(isChosen);
    };
    callRoot.getAllUserPreferences().then(show, reportFailure);
  }, []);
  // The state follows only a successful save. After a failure the switch stays where it was.
  const change = (isChosen: boolean) =>
    void callRoot
      .saveUserPreferences({ [FORCE_HIGH_PERFORMANCE_GPU_PREFERENCE_NAME]: isChosen })
      .then(() => setForced(isChosen), reportFailure);
  return (
    <SettingsItem
      title={text("graphics.title")}
      description={text("graphics.description")}
      onReset={isForced ? () => change(false) : undefined}
      settingUi={
        <div className="uifw-settings-line">
          <ToggleSwitch
            label={text("graphics.force")}
            checked={isForced === true}
            disabled={isForced === undefined}
            onChange={({ target }) => change(target.checked)}
          />
          <RestartHint isDue={isForced !== isInUse} onRestart={callRoot.relaunch} />
        </div>
      }
    />
  );
}
