import type { Setting, SettingsContainer } from "#common/host/Setting.ts";
import type { SettingsPriority } from "./SettingsPriority.ts";

export interface SettingsDictionaryProps {
  readonly name: string;
  readonly priority: SettingsPriority;
  /** Where it was read from, for dictionaries of the same name from several places. */
  readonly source?: string;
}

/** Settings from one place. */
export class SettingsDictionaryImpl {
  readonly props: SettingsDictionaryProps;
  private readonly settings: SettingsContainer;

  constructor(props: SettingsDictionaryProps, settings: SettingsContainer) {
    this.props = { ...props };
    this.settings = settings;
  }

  /** A copy of the value; `undefined` when the dictionary doesn't have it. */
  getSetting(settingName: string): Setting | undefined {
    return Object.hasOwn(this.settings, settingName) ? structuredClone(this.settings[settingName]) : undefined;
  }

  /** A copy of all settings. */
  toJSON(): SettingsContainer {
    return structuredClone(this.settings);
  }
}
