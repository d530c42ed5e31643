import { type ReactNode, useEffect, useSyncExternalStore } from "react";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import type { ToolType } from "#frontend/tools/input/Tool.ts";
import { InternalFrontstageManager } from "#ui/stage/frontstage/InternalFrontstageManager.ts";
import type { ToolSettingsEntry } from "#ui/stage/toolSettings/ToolUiProvider.ts";

function subscribe(onChange: () => void): () => void {
  const { onToolActivatedEvent, onToolSettingsReloadEvent } = InternalFrontstageManager;
  const removals = [onToolActivatedEvent.addListener(onChange), onToolSettingsReloadEvent.addListener(onChange)];
  return () => {
    for (const remove of removals) remove();
  };
}

/** Reloads the tool settings whenever a tool becomes active. Returns a function that ends that. */
export function followActiveTool(): () => void {
  return InternalFrontstageManager.onToolActivatedEvent.addListener(() =>
    InternalFrontstageManager.activeToolSettingsProvider?.reloadPropertiesFromTool(),
  );
}

/** Shows tool settings that people have closed again when the tool gets other ones. */
export function useVisibleToolSettings(isEnabled: boolean): void {
  useEffect(() => {
    if (!isEnabled) return;
    const { onToolSettingsReloadEvent } = InternalFrontstageManager;
    return onToolSettingsReloadEvent.addListener(() =>
      InternalFrontstageManager.activeFrontstageDef?.toolSettings?.show(),
    );
  }, [isEnabled]);
}

/** Returns the class of the active tool. */
export function useActiveToolClass(): ToolType | undefined {
  return useSyncExternalStore(subscribe, () =>
    VarnixApp.initialized ? VarnixApp.tools.find(InternalFrontstageManager.activeToolId) : undefined,
  );
}

/** Returns the settings of the active tool for a panel. */
export function useToolSettingsNode(): ReactNode {
  return useSyncExternalStore(subscribe, () => InternalFrontstageManager.activeToolSettingsProvider?.toolSettingsNode);
}

const noEntries: readonly ToolSettingsEntry[] = [];

/** Returns the settings of the active tool for the bar above the view. */
export function useHorizontalToolSettingEntries(): readonly ToolSettingsEntry[] {
  return useSyncExternalStore(
    subscribe,
    () => InternalFrontstageManager.activeToolSettingsProvider?.horizontalToolSettingNodes ?? noEntries,
  );
}
