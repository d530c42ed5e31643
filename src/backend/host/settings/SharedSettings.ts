import { hostState } from "#backend/state/hostState.ts";
import type { SettingsContainer } from "#common/host/Setting.ts";
import { changeSettings, getDaxelWorkspace } from "./daxelSettings.ts";

/** The dictionary that people change in the settings. Others come from apps and administrators' tools. */
const dictionaryName = "shared";

/** The settings of one project or organisation: that which is active. */
export class SharedSettings {
  private daxelId: string | undefined;

  /** Makes a project or an organisation the active one, or none. */
  async setActive(daxelId: string | undefined): Promise<void> {
    this.daxelId = daxelId;
  }

  /** All current values; none without an active project or organisation. */
  async read(): Promise<SettingsContainer> {
    if (this.daxelId === undefined) return {};
    const workspace = await getDaxelWorkspace(this.daxelId);
    try {
      return workspace.settings.toJSON();
    } finally {
      workspace.close();
    }
  }

  /** Changes single settings; `null` takes one away. Returns all values as they are then. */
  async change(changes: SettingsContainer, user = hostState.userMoniker): Promise<SettingsContainer> {
    if (this.daxelId === undefined)
      throw new Error("No project or organisation is active, whose settings could be changed");
    await changeSettings(this.daxelId, dictionaryName, changes, user);
    return this.read();
  }
}
