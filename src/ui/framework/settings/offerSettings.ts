import { UiFramework } from "#ui/framework/UiFramework.ts";
import type { SettingsTabsProvider } from "#ui/kit/foundation/SettingsManager.ts";
import { frameworkTexts } from "#ui/stage/frameworkTexts.ts";
import { frontstageEvents } from "#ui/stage/frontstage/activeFrontstage.ts";
import { OpenSettingsTool } from "./OpenSettingsTool.ts";
import { settingsStageId } from "./SettingsModalFrontstage.tsx";

/** Adds a command that opens the settings, with the tabs of a provider. Returns a function that removes both. */
export function offerSettings(provider: SettingsTabsProvider): () => void {
  const { settingsManager } = UiFramework;
  OpenSettingsTool.register(frameworkTexts.namespace);
  settingsManager.addSettingsProvider(provider);
  const stopListening = frontstageEvents.onCloseModalFrontstageRequestedEvent.addListener(
    ({ modalFrontstage, stageCloseFunc }) => {
      // A page with changes saves them first.
      if (modalFrontstage.id === settingsStageId) settingsManager.closeSettingsContainer(() => stageCloseFunc());
    },
  );
  return () => {
    stopListening();
    settingsManager.removeSettingsProvider(provider.id);
  };
}
