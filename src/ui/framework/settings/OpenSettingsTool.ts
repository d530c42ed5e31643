/*
 * Passes a key-in's first argument, or that of a direct call, on to the settings stage as the tab
 * to show, without checking that it exists.
 */
import { Tool } from "#frontend/tools/input/Tool.ts";
import { SettingsModalFrontstage } from "./SettingsModalFrontstage.tsx";

/** Opens the settings, at the tab that a key-in names. */
export class OpenSettingsTool extends Tool {
  static override toolId = "OpenSettings";
  static override iconSpec = "icon-settings";
  static override maxArgs = 1;

  override async run(settingsCategory?: string): Promise<boolean> {
    SettingsModalFrontstage.showSettingsStage(settingsCategory);
    return true;
  }

  /**
   * Without arguments `args[0]` is undefined, and then no tab is asked for.
   */
  override async parseAndRun(...args: string[]): Promise<boolean> {
    return this.run(args[0]);
  }
}
