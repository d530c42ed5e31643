import { type ReactElement, useEffect } from "react";
import { QoUiEvent } from "#core/events/QoUiEvent.ts";
import { type Conditional, getConditionalValue } from "./Conditional.ts";
import { useLatestRef } from "./lifecycleHooks.ts";

/** One tab of the settings. */
export interface SettingsTabEntry {
  /** Tabs with lower numbers come first. */
  readonly itemPriority: number;
  readonly tabId: string;
  readonly label: string;
  readonly subLabel?: string;
  /** A heading over this tab and all others with the same text, such as whom they hold for. */
  readonly group?: string;
  readonly page: ReactElement;
  readonly isDisabled?: Conditional<boolean>;
  readonly icon?: string | ReactElement;
  readonly tooltip?: string | ReactElement;
  /** The page has things to save: it is asked before the settings close. */
  readonly pageWillHandleCloseRequest?: boolean;
}

export interface SettingsTabsProvider {
  readonly id: string;
  getSettingEntries(stageId: string, stageUsage: string): readonly SettingsTabEntry[] | undefined;
}

export interface ProcessSettingsTabActivationEventArgs {
  readonly requestedSettingsTabId: string;
  /** Called once the tab may be shown. */
  readonly tabSelectionFunc: (tabId: string) => void;
}

export interface ProcessSettingsContainerCloseEventArgs {
  /** Called once the settings may close. */
  readonly closeFunc: (args?: unknown) => void;
  readonly closeFuncArgs?: unknown;
}

/** Collects the tabs of the settings from those who have some. */
export class SettingsManager {
  readonly onSettingsProvidersChanged = new QoUiEvent<{ readonly providerId: readonly string[] }>();
  readonly onProcessSettingsTabActivation = new QoUiEvent<ProcessSettingsTabActivationEventArgs>();
  readonly onActivateSettingsTab = new QoUiEvent<{ readonly settingsTabId: string }>();
  readonly onProcessSettingsContainerClose = new QoUiEvent<ProcessSettingsContainerCloseEventArgs>();
  private readonly _providers: SettingsTabsProvider[] = [];

  get providers(): readonly SettingsTabsProvider[] {
    return this._providers;
  }

  /** Shows a tab, if the settings are open. */
  activateSettingsTab(settingsTabId: string): void {
    this.onActivateSettingsTab.emit({ settingsTabId });
  }

  /** Asks the page that is shown before the settings close. */
  closeSettingsContainer(closeFunc: (args?: unknown) => void, closeFuncArgs?: unknown): void {
    this.onProcessSettingsContainerClose.emit({ closeFunc, closeFuncArgs });
  }

  /** Adds a provider, unless there is one of the same id. */
  addSettingsProvider(provider: SettingsTabsProvider): void {
    if (this._providers.some(({ id }) => id === provider.id)) return;
    this._providers.push(provider);
    this.onSettingsProvidersChanged.emit({ providerId: [provider.id] });
  }

  /** Returns whether there was such a provider. */
  removeSettingsProvider(providerId: string): boolean {
    const index = this._providers.findIndex(({ id }) => id === providerId);
    if (index < 0) return false;
    this._providers.splice(index, 1);
    this.onSettingsProvidersChanged.emit({ providerId: [providerId] });
    return true;
  }

  /** Returns the tabs for a screen in their order. Those that are disabled stay among them. */
  getSettingEntries(stageId: string, stageUsage: string): readonly SettingsTabEntry[] {
    const entries = this._providers.flatMap((provider) => provider.getSettingEntries(stageId, stageUsage) ?? []);
    return entries
      .map((entry) => ({ ...entry, isDisabled: getConditionalValue(entry.isDisabled ?? false) }))
      .sort((first, second) => first.itemPriority - second.itemPriority);
  }
}

/** Lets a settings page save its changes before another tab is shown. `saveFunction` then calls the function it is given. */
export function useSaveBeforeActivatingNewSettingsTab(
  settingsManager: SettingsManager,
  saveFunction: (tabSelectionFunc: (tabId: string) => void, requestedSettingsTabId: string) => void,
): void {
  const latest = useLatestRef(saveFunction);
  useEffect(
    () =>
      settingsManager.onProcessSettingsTabActivation.addListener(({ tabSelectionFunc, requestedSettingsTabId }) =>
        latest.current(tabSelectionFunc, requestedSettingsTabId),
      ),
    [settingsManager, latest],
  );
}

/** Lets a settings page save its changes before the settings close. */
export function useSaveBeforeClosingSettingsContainer(
  settingsManager: SettingsManager,
  saveFunction: (closeFunc: (args?: unknown) => void, closeFuncArgs?: unknown) => void,
): void {
  const latest = useLatestRef(saveFunction);
  useEffect(
    () =>
      settingsManager.onProcessSettingsContainerClose.addListener(({ closeFunc, closeFuncArgs }) =>
        latest.current(closeFunc, closeFuncArgs),
      ),
    [settingsManager, latest],
  );
}
