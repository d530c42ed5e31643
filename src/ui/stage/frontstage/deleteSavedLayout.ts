import { getUiStateStorage } from "#ui/stage/state/uiStateStorage.ts";

/** Where the layouts of screens are in the storage of the user interface. */
export const FRONTSTAGE_SETTINGS_NAMESPACE = "uifw-frontstageSettings";

export function getFrontstageStateSettingName(frontstageId: string): string {
  return `frontstageState[${frontstageId}]`;
}

/** Forgets how people have arranged a screen. */
export async function deleteSavedLayout(frontstageId: string): Promise<void> {
  await getUiStateStorage().deleteSetting(FRONTSTAGE_SETTINGS_NAMESPACE, getFrontstageStateSettingName(frontstageId));
}
