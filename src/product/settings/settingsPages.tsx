import {
  AUTO_HIDE_UI_PREFERENCE_NAME,
  FORCE_HIGH_PERFORMANCE_GPU_PREFERENCE_NAME,
  LANGUAGE_PREFERENCE_NAME,
  THEME_PREFERENCE_NAME,
  UNIT_SYSTEM_PREFERENCE_NAME,
} from "#common/host/preferenceNames.ts";
import { unitSystems } from "#product/model/unitSystems.ts";
import { getCachedStartupOptions } from "#product/state/startupOptions.ts";
import {
  getQuantityFormatsSettingsManagerEntry,
  getUiSettingsManagerEntry,
} from "#ui/framework/settings/settingsEntries.tsx";
import type { SettingsTabsProvider } from "#ui/kit/foundation/SettingsManager.ts";
import { GraphicsSetting } from "./GraphicsSetting.tsx";
import { LanguageSetting } from "./LanguageSetting.tsx";
import { savePreference } from "./preferences.ts";

/** Whether the startup app keeps a preference from people. */
const isHidden = (name: string) => getCachedStartupOptions().settingsEditor?.hide?.includes(name) === true;

/** What people set for themselves on this computer. */
export const settingsPages: SettingsTabsProvider = {
  id: "lumaro:settings",
  getSettingEntries: () => [
    getUiSettingsManagerEntry(10, {
      children: (
        <>
          {!isHidden(LANGUAGE_PREFERENCE_NAME) && <LanguageSetting />}
          {!isHidden(FORCE_HIGH_PERFORMANCE_GPU_PREFERENCE_NAME) && <GraphicsSetting />}
        </>
      ),
      hiddenSettings: [
        ...(isHidden(THEME_PREFERENCE_NAME) ? (["colors"] as const) : []),
        ...(isHidden(AUTO_HIDE_UI_PREFERENCE_NAME) ? (["toolbars"] as const) : []),
      ],
    }),
    getQuantityFormatsSettingsManagerEntry(20, {
      availableUnitSystems: isHidden(UNIT_SYSTEM_PREFERENCE_NAME) ? [] : Object.values(unitSystems),
      defaultUnitSystem: unitSystems.Metric,
      onUnitSystemChosen: (chosen) => {
        const preference = Object.keys(unitSystems).find((name) => unitSystems[name] === chosen);
        if (preference) savePreference(UNIT_SYSTEM_PREFERENCE_NAME, preference);
      },
    }),
  ],
};
