import { QoUiEvent } from "#core/events/QoUiEvent.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import type { DialogItem, DialogPropertySyncItem } from "#frontend/property/DialogItem.ts";
import type { InteractiveTool } from "#frontend/tools/input/InteractiveTool.ts";

let properties: readonly DialogItem[] = [];
let toolId = "";

/** Holds the settings of the active tool. */
export const ToolSettingsManager = {
  /** The active tool has changed values itself. */
  onSyncToolSettingsProperties: new QoUiEvent<{
    readonly toolId: string;
    readonly syncProperties: readonly DialogPropertySyncItem[];
  }>(),
  /** The active tool has other settings. */
  onReloadToolSettingsProperties: new QoUiEvent(),

  get toolSettingsProperties(): readonly DialogItem[] {
    return properties;
  },

  /** The tool whose settings these are; empty when there are none. */
  get toolIdForToolSettings(): string {
    return toolId;
  },

  /** Whether the usual provider shows them, since the tool has none of its own. */
  get useDefaultToolSettingsProvider(): boolean {
    return toolId !== "";
  },

  /** Follows the running app's tools. Returns a function that ends it. */
  initialize(): () => void {
    const { toolAdmin } = VarnixApp;
    const update = () => {
      if (toolAdmin.activeTool) ToolSettingsManager.initializeDataForTool(toolAdmin.activeTool);
    };
    const stopSync = toolAdmin.onToolSettingsSync.addListener((id, syncProperties) => {
      update();
      ToolSettingsManager.onSyncToolSettingsProperties.emit({ toolId: id, syncProperties });
    });
    const stopReload = toolAdmin.onToolSettingsReload.addListener(() => {
      update();
      ToolSettingsManager.onReloadToolSettingsProperties.emit();
    });
    return () => {
      stopSync();
      stopReload();
    };
  },

  clearToolSettingsData(): void {
    properties = [];
    toolId = "";
  },

  /** Takes the settings that a tool supplies, if any. */
  initializeDataForTool(tool: InteractiveTool): void {
    const supplied = tool.supplyToolSettingsProperties();
    properties = supplied ?? [];
    toolId = supplied ? tool.toolId : "";
  },
};
