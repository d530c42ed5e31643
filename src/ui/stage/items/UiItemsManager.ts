import { QoUiEvent } from "#core/events/QoUiEvent.ts";
import { Logger } from "#core/logging/Logger.ts";
import { getLoggerCategory } from "#ui/stage/getLoggerCategory.ts";
import { StagePanelLocation, StagePanelSection } from "#ui/stage/StagePanelLocation.ts";
import type { WidgetConfig } from "#ui/stage/WidgetConfig.ts";
import type { BackstageItem } from "./BackstageItem.ts";
import type { StatusBarItem } from "./StatusBarItem.ts";
import { getToolbarPlace, type ToolbarItem, type ToolbarOrientation, type ToolbarUsage } from "./ToolbarItem.ts";
import type { UiItemsProvider, UiItemsProviderOverrides } from "./UiItemsProvider.ts";

export interface UiItemsProviderEntry {
  readonly provider: UiItemsProvider;
  readonly overrides?: UiItemsProviderOverrides;
}

const category = getLoggerCategory("UiItemsManager");
const entries = new Map<string, UiItemsProviderEntry>();

/**
 * Asks all registered providers for what they add to a screen. What one of them throws is logged, and the others still count.
 * Items whose id is taken are left out: the first provider wins.
 */
export const UiItemsManager = {
  /** Raised after a provider has come or gone. */
  onUiProviderRegisteredEvent: new QoUiEvent<{ readonly providerId: string }>(),

  /** In the order of registration. */
  get registeredProviderIds(): readonly string[] {
    return [...entries.keys()];
  },

  /** Adds a provider. If its key is taken, the one that has it stays. */
  register(provider: UiItemsProvider, overrides?: UiItemsProviderOverrides): void {
    const providerId = overrides?.providerId ?? provider.id;
    if (entries.has(providerId)) {
      Logger.logInfo(category, `UiItemsProvider '${providerId}' is already registered`);
      return;
    }
    entries.set(providerId, { provider, overrides });
    Logger.logInfo(category, `UiItemsProvider '${provider.id}' registered as '${providerId}'`);
    UiItemsManager.onUiProviderRegisteredEvent.emit({ providerId });
  },

  unregister(providerId: string): void {
    const entry = entries.get(providerId);
    if (!entry) return;
    entries.delete(providerId);
    guard(providerId, () => entry.provider.onUnregister?.());
    Logger.logInfo(category, `UiItemsProvider '${providerId}' unregistered`);
    UiItemsManager.onUiProviderRegisteredEvent.emit({ providerId });
  },

  getUiItemsProvider(providerId: string): UiItemsProvider | undefined {
    return entries.get(providerId)?.provider;
  },

  /** Whether a provider's items belong on a screen. */
  allowItemsFromProvider({ overrides }: UiItemsProviderEntry, stageId?: string, stageUsage?: string): boolean {
    const isAllowed = (list: readonly string[] | undefined, name: string | undefined) =>
      !list || name === undefined || list.includes(name);
    return isAllowed(overrides?.stageIds, stageId) && isAllowed(overrides?.stageUsages, stageUsage);
  },

  /** Returns the items of one toolbar. */
  getToolbarButtonItems(
    stageId: string,
    stageUsage: string,
    usage: ToolbarUsage,
    orientation: ToolbarOrientation,
  ): ToolbarItem[] {
    return collect(stageId, stageUsage, (provider) => {
      if (provider.provideToolbarItems) return provider.provideToolbarItems(stageId, stageUsage, usage, orientation);
      return provider.getToolbarItems?.().filter((item) => {
        const place = getToolbarPlace(item);
        return place.usage === usage && place.orientation === orientation;
      });
    });
  },

  /** Returns the items of all toolbars. */
  getToolbarItems(stageId: string, stageUsage: string): ToolbarItem[] {
    return collect(stageId, stageUsage, (provider) => provider.getToolbarItems?.());
  },

  getStatusBarItems(stageId: string, stageUsage: string): StatusBarItem[] {
    return collect(stageId, stageUsage, (provider) =>
      provider.provideStatusBarItems
        ? provider.provideStatusBarItems(stageId, stageUsage)
        : provider.getStatusBarItems?.(),
    );
  },

  /** The menu is the same on all screens. */
  getBackstageItems(): BackstageItem[] {
    return collect(undefined, undefined, (provider) =>
      provider.provideBackstageItems ? provider.provideBackstageItems() : provider.getBackstageItems?.(),
    );
  },

  /** Returns the widgets that stand at first in a panel, or in one section of it. Without a place, that is on the right. */
  getWidgets(
    stageId: string,
    stageUsage: string,
    location: StagePanelLocation,
    section?: StagePanelSection,
  ): WidgetConfig[] {
    return collect(stageId, stageUsage, (provider) => provider.getWidgets?.()).filter(({ layouts }) => {
      const place = layouts?.standard;
      const isInSection = section === undefined || (place?.section ?? StagePanelSection.Start) === section;
      return (place?.location ?? StagePanelLocation.Right) === location && isInSection;
    });
  },
};

/** Asks each provider for its items, and marks them with its key. */
function collect<T extends { readonly id: string }>(
  stageId: string | undefined,
  stageUsage: string | undefined,
  getItems: (provider: UiItemsProvider) => readonly T[] | undefined,
): T[] {
  const items = new Map<string, T>();
  for (const [providerId, entry] of entries) {
    if (!UiItemsManager.allowItemsFromProvider(entry, stageId, stageUsage)) continue;
    guard(providerId, () => {
      for (const item of getItems(entry.provider) ?? [])
        if (!item.id)
          Logger.logError(
            category,
            `UiItemsProvider '${providerId}' has an item without an id: it has ${Object.keys(item)}`,
          );
        else if (!items.has(item.id)) items.set(item.id, { ...item, providerId });
    });
  }
  return [...items.values()];
}

/** One failing provider harms only itself. */
function guard(providerId: string, ask: () => void): void {
  try {
    ask();
  } catch (error) {
    Logger.logError(category, `UiItemsProvider '${providerId}' failed`, () => ({ error: String(error) }));
  }
}
