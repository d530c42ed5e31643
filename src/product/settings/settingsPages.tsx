import { UNIT_SYSTEM_PREFERENCE_NAME } from "#common/host/preferenceNames.ts";
import { unitSystems } from "#product/model/unitSystems.ts";
import {
  getQuantityFormatsSettingsManagerEntry,
  getUiSettingsManagerEntry,
} from "#ui/framework/settings/settingsEntries.tsx";
import type { SettingsTabsProvider } from "#ui/kit/foundation/SettingsManager.ts";
import { LanguageSetting } from "./LanguageSetting.tsx";
import { savePreference } from "./preferences.ts";

/** What people set for themselves on this computer. */
export const settingsPages: SettingsTabsProvider = {
  id: "lumaro:settings",
  getSettingEntries: () => [
    getUiSettingsManagerEntry(10, <LanguageSetting />),
    getQuantityFormatsSettingsManagerEntry(20, {
      availableUnitSystems: Object.values(unitSystems),
      defaultUnitSystem: unitSystems.Metric,
      onUnitSystemChosen: (chosen) => {
        const preference = Object.keys(unitSystems).find((name) => unitSystems[name] === chosen);
        if (preference) savePreference(UNIT_SYSTEM_PREFERENCE_NAME, preference);
      },
    }),
  ],
};
