import type { ReactNode } from "react";
import type { DialogPropertySyncItem } from "#frontend/property/DialogItem.ts";
import type { UiLayoutDataProvider } from "#frontend/property/UiLayoutDataProvider.ts";
import {
  type ConfigurableCreateInfo,
  ConfigurableUiControl,
  ConfigurableUiControlType,
} from "#ui/stage/widgets/ConfigurableUiControl.ts";

/** One entry of the bar of tool settings. */
export interface ToolSettingsEntry {
  readonly labelNode: ReactNode;
  readonly editorNode: ReactNode;
}

/** Supplies what the settings of one tool look like. Register one under the id of its tool. */
export class ToolUiProvider extends ConfigurableUiControl {
  /** Shown in a panel. */
  toolSettingsNode: ReactNode;
  /** Shown side by side above the view. */
  horizontalToolSettingNodes: readonly ToolSettingsEntry[] | undefined;
  dataProvider: UiLayoutDataProvider | undefined;

  constructor(info: ConfigurableCreateInfo, options: unknown) {
    super({ ...info, uniqueId: `${new.target.name}[${info.uniqueId}]` }, options);
  }

  getType(): ConfigurableUiControlType {
    return ConfigurableUiControlType.ToolUiProvider;
  }

  /** Called when the tool has changed values itself. */
  syncToolSettingsProperties(_args: {
    readonly toolId: string;
    readonly syncProperties: readonly DialogPropertySyncItem[];
  }): void {}
  /** Called when the tool has other settings. */
  reloadPropertiesFromTool(): void {}
}
