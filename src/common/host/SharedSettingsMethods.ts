import type { GuidString } from "#core/ids/Guid.ts";
import type { SettingGroup, SettingsContainer } from "./Setting.ts";

/** What the page may ask about settings that the people of a project or an organisation share. */
export interface SharedSettingsMethods {
  /** The settings that there are. Apps add theirs. */
  getSettingGroups(): Promise<readonly SettingGroup[]>;
  /** Says whose settings the other methods are about; nobody's without an id. */
  setActiveProjectWorkspace(daxelId?: GuidString): Promise<void>;
  setActiveOrganizationWorkspace(organizationId?: GuidString): Promise<void>;
  /** The values that are set, by full name. Who set them stands under `SETTING_CHANGES_NAME`. */
  getProjectSettings(): Promise<SettingsContainer>;
  getOrganizationSettings(): Promise<SettingsContainer>;
  /**
   * Changes single settings; `null` takes one away. Others see `user` as the person who did it. Returns all values as they
   * are then. Refused without the right to write settings.
   */
  saveProjectSettings(changes: SettingsContainer, user?: string): Promise<SettingsContainer>;
  saveOrganizationSettings(changes: SettingsContainer, user?: string): Promise<SettingsContainer>;
  /** Forgets whose settings were active. */
  clearWorkspaces(): Promise<void>;
}
