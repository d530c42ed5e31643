/*
 * Opens the settings as a modal frontstage and draws its content. `showSettingsStage` either opens
 * the stage with a starting tab or, if it is open, sends the tab through the settings manager.
 * Inside, `SettingsPages` collects the tabs for the active frontstage and shows them in a
 * container, or the search results while there is a query.
 */
import { useState, useSyncExternalStore } from "react";
import { UiFramework } from "#ui/framework/UiFramework.ts";
import { SettingsContainer } from "#ui/kit/frame/SettingsContainer.tsx";
import { DebouncedSearchBox } from "#ui/kit/input/SearchBox.tsx";
import { frameworkTexts, useTranslation } from "#ui/stage/frameworkTexts.ts";
import type { ModalFrontstageInfo } from "#ui/stage/frontstage/ModalFrontstageInfo.ts";
import { useActiveFrontstageDef } from "#ui/stage/frontstage/useActiveFrontstageDef.ts";
import { SettingsSearchResults } from "./SettingsSearch.tsx";

/**
 * `offerSettings` compares close requests with this id, too, so both must use the same constant.
 */
export const settingsStageId = "ui-settings-id";

/** The page with the tabs that `UiFramework.settingsManager` collects. */
export const SettingsModalFrontstage = {
  id: settingsStageId,

  /** Opens the settings, or goes to another tab if they are open. */
  showSettingsStage(initialSettingsTab?: string): void {
    const { frontstages, settingsManager } = UiFramework;
    // The open stage keeps its content, so a new `initialTabId` wouldn't reach it; the manager has
    // to switch the tab. Without a tab nothing changes.
    if (frontstages.activeModalFrontstage?.id === settingsStageId) {
      if (initialSettingsTab) settingsManager.activateSettingsTab(initialSettingsTab);
      return;
    }
    const info: ModalFrontstageInfo = {
      id: settingsStageId,
      title: frameworkTexts.translate("settings.settingsStageLabel"),
      content: <SettingsPages initialTabId={initialSettingsTab} />,
      notifyCloseRequest: true,
    };
    frontstages.openModalFrontstage(info);
  },
};

const subscribe = (onChange: () => void) =>
  UiFramework.settingsManager.onSettingsProvidersChanged.addListener(onChange);

function SettingsPages({ initialTabId }: { readonly initialTabId: string | undefined }) {
  const { settingsManager } = UiFramework;
  const { translate } = useTranslation();
  const frontstageDef = useActiveFrontstageDef();
  // Kept here and not left to the container, which goes away during a search: once the query is
  // cleared, the same tab is back.
  const [tabId, setTabId] = useState(initialTabId);
  const [query, setQuery] = useState("");
  // Another number means that tabs have come or gone.
  useSyncExternalStore(subscribe, () => settingsManager.providers.length);
  const entries = settingsManager.getSettingEntries(frontstageDef?.id ?? "", frontstageDef?.usage ?? "");
  // Where the application groups its own tabs, those of apps get a heading, too.
  const tabs = entries.some(({ group }) => group)
    ? entries.map((entry) => ({ group: translate("settings.apps"), ...entry }))
    : entries;
  // Comes after the hooks, since React needs them called in the same order in each rendering.
  if (tabs.length === 0) return <p>{translate("settings.noSettingsAvailable")}</p>;
  return (
    <div className="uifw-settings">
      <DebouncedSearchBox label={translate("settings.search")} onSearch={setQuery} />
      {query.trim() ? (
        <SettingsSearchResults tabs={tabs} query={query} />
      ) : (
        <SettingsContainer
          tabs={tabs}
          settingsManager={settingsManager}
          currentSettingsTab={tabs.find((tab) => tab.tabId === tabId)}
          onSettingsTabSelected={(tab) => setTabId(tab.tabId)}
        />
      )}
    </div>
  );
}
