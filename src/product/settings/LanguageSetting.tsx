import { useEffect, useState } from "react";
import { LANGUAGE_PREFERENCE_NAME } from "#common/host/preferenceNames.ts";
import { LumaroIpcApp } from "#product/ipc/LumaroIpcApp.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";
import { text } from "#product/texts.ts";
import { SettingsItem } from "#ui/framework/settings/SettingsItem.tsx";
import { Select } from "#ui/kit/input/Select.tsx";
import { RestartHint } from "./RestartHint.tsx";

const { callRoot } = LumaroIpcApp;

/** Each in its own words: people find theirs whatever the page speaks. */
const languages = [
  { value: "en", label: "English" },
  { value: "ja", label: "日本語" },
  { value: "ko", label: "한국어" },
  { value: "zh-CN", label: "简体中文" },
  { value: "zh-TW", label: "繁體中文" },
];
/** The choice that leaves it to the operating system. */
const system = "";
/** What was chosen when the page first asked. Only a restart makes another choice count. */
let languageInUse: string | undefined;

/** The language of the user interface. It changes when the window opens anew. */
export function LanguageSetting() {
  const [chosen, setChosen] = useState<string>();
  useEffect(() => {
    const show = (preferences: Readonly<Record<string, unknown>>) => {
      const language = preferences[LANGUAGE_PREFERENCE_NAME];
      const known = typeof language === "string" ? language : system;
      languageInUse ??= known;
      setChosen(known);
    };
    callRoot.getAllUserPreferences().then(show, reportFailure);
  }, []);
  const choose = async (language: string) => {
    await callRoot.saveUserPreferences({ [LANGUAGE_PREFERENCE_NAME]: language || null });
    setChosen(language);
  };
  const change = (language: string) => void choose(language).catch(reportFailure);
  return (
    <SettingsItem
      title={text("language.title")}
      description={text("language.description")}
      keywords={languages.map(({ label }) => label)}
      onReset={chosen ? () => change(system) : undefined}
      settingUi={
        <div className="uifw-settings-line">
          <Select
            options={[{ value: system, label: text("language.system") }, ...languages]}
            value={chosen}
            disabled={chosen === undefined}
            onChange={change}
            triggerProps={{ "aria-label": text("language.title") }}
          />
          <RestartHint
            isDue={chosen !== languageInUse}
            onRestart={() => callRoot.restartProfile({ requestType: "language" })}
          />
        </div>
      }
    />
  );
}
