import type { WidgetConfig } from "#ui/stage/WidgetConfig.ts";
import type { BackstageItem } from "./BackstageItem.ts";
import type { StatusBarItem } from "./StatusBarItem.ts";
import type { ToolbarItem, ToolbarOrientation, ToolbarUsage } from "./ToolbarItem.ts";

/** What screens are for. They may have others of their own. */
export const StageUsage = { General: "General" } as const;

/** Adds buttons, fields, entries of the backstage and panels to screens that belong to others. */
export interface UiItemsProvider {
  readonly id: string;
  getToolbarItems?(): readonly ToolbarItem[];
  getStatusBarItems?(): readonly StatusBarItem[];
  getBackstageItems?(): readonly BackstageItem[];
  getWidgets?(): readonly WidgetConfig[];
  onUnregister?(): void;

  /** Asked instead of `getToolbarItems`, for one toolbar of one screen. */
  provideToolbarItems?(
    stageId: string,
    stageUsage: string,
    usage: ToolbarUsage,
    orientation: ToolbarOrientation,
  ): readonly ToolbarItem[];
  /** Asked instead of `getStatusBarItems`, for one screen. */
  provideStatusBarItems?(stageId: string, stageUsage: string): readonly StatusBarItem[];
  /** Asked instead of `getBackstageItems`. */
  provideBackstageItems?(): readonly BackstageItem[];
}

export interface UiItemsProviderOverrides {
  /** The key to register the provider under, instead of its own id. */
  readonly providerId?: string;
  /** The only screens that get its items. */
  readonly stageIds?: readonly string[];
  /** The items go only to screens for these purposes. */
  readonly stageUsages?: readonly string[];
}
