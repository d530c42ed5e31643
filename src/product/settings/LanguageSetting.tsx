import { useEffect, useState } from "react";
import { LANGUAGE_PREFERENCE_NAME } from "#common/host/preferenceNames.ts";
import { LumaroIpcApp } from "#product/ipc/LumaroIpcApp.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";
import { text } from "#product/texts.ts";
import { SettingsItem } from "#ui/framework/settings/SettingsItem.tsx";
import { getTextLocale } from "#ui/kit/foundation/textLocale.ts";
import { Select } from "#ui/kit/input/Select.tsx";
import { RestartHint } from "./RestartHint.tsx";

const { callRoot } = LumaroIpcApp;

/** Each in its own words: people find theirs whatever the page speaks. */
const languages = [
  { value: "en", name: "English", script: "en" },
  { value: "ja", name: "日本語", script: "ja" },
  { value: "ko", name: "한국어", script: "ko" },
  { value: "zh-CN", name: "简体中文", script: "zh-Hans" },
  { value: "zh-TW", name: "繁體中文", script: "zh-Hant" },
];

/** Adds the names in the language of the page: the others need fonts that this computer may not have. */
function listLanguages() {
  const names = new Intl.DisplayNames(getTextLocale() ?? "en", { type: "language" });
  return languages.map(({ value, name, script }) => {
    const translated = names.of(script) ?? name;
    return { value, label: translated === name ? name : `${name} · ${translated}` };
  });
}
/** The choice that leaves it to the operating system. */
const system = "";
/** What was chosen when the page first asked. Only a restart makes another choice count. */
let languageInUse: string | undefined;

/** The language of the user interface. It changes when the window opens again. */
export function LanguageSetting() {
  const [chosen, setChosen] = useState<string>();
  const [choices] = useState(listLanguages);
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
      keywords={choices.map(({ label }) => label)}
      onReset={chosen ? () => change(system) : undefined}
      settingUi={
        <div className="uifw-settings-line">
          <Select
            options={[{ value: system, label: text("language.system") }, ...choices]}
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
