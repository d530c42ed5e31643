import { create } from "zustand";
import type { WindowSettings } from "#common/host/FrontendInitOptions.ts";
import { getHostBridge } from "#common/host/HostBridge.ts";
import {
  AUTO_COLLAPSE_PANELS_PREFERENCE_NAME,
  AUTO_HIDE_UI_PREFERENCE_NAME,
  THEME_PREFERENCE_NAME,
  UNIT_SYSTEM_PREFERENCE_NAME,
} from "#common/host/preferenceNames.ts";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { LumaroIpcApp } from "#product/ipc/LumaroIpcApp.ts";

/** What a window gets when it opens, by the preference that it comes from. */
const windowSettingNames: Readonly<Record<string, keyof WindowSettings>> = {
  [THEME_PREFERENCE_NAME]: "theme",
  [UNIT_SYSTEM_PREFERENCE_NAME]: "unitSystem",
  [AUTO_HIDE_UI_PREFERENCE_NAME]: "autoHideUi",
  [AUTO_COLLAPSE_PANELS_PREFERENCE_NAME]: "autoCollapseUnpinnedPanels",
};
/** The browser forgets it with the window. */
const storageKey = "lumaro:changedWindowSettings";

/** What people have chosen for themselves, by the preference's name; `undefined` until the root has told. */
export const useOwnPreferences = create<{ readonly values?: Readonly<Record<string, unknown>> }>(() => ({}));

export async function loadOwnPreferences(): Promise<void> {
  useOwnPreferences.setState({ values: await LumaroIpcApp.callRoot.getStoredUserPreferences() });
}

/**
 * Stores a preference that counts already; `null` brings it back to its default. A failure is only reported: it is lost at
 * the next start.
 */
export function savePreference(name: string, value: unknown): void {
  const settingName = windowSettingNames[name];
  if (settingName)
    sessionStorage.setItem(storageKey, JSON.stringify({ ...readChanges(), [settingName]: value ?? undefined }));
  useOwnPreferences.setState(({ values }) => ({ values: { ...values, [name]: value ?? undefined } }));
  LumaroIpcApp.callRoot.saveUserPreferences({ [name]: value }).catch(UnexpectedErrors.handle);
}

/** Returns what the window began with, and what has changed since then: the page may have been reloaded. */
export function readWindowSettings(): WindowSettings {
  return { ...getHostBridge()._rootProcess.initOptions.windowSettings, ...readChanges() };
}

function readChanges(): Partial<WindowSettings> {
  return JSON.parse(sessionStorage.getItem(storageKey) ?? "{}");
}
