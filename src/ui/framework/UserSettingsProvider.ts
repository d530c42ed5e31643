import type { UiStateStorage } from "#ui/kit/foundation/UiStateStorage.ts";

/** Reads settings of the user's when their storage is there, or is another one. */
export interface UserSettingsProvider {
  readonly providerId: string;
  loadUserSettings(storage: UiStateStorage): Promise<void>;
}
