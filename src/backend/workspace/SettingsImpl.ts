import { basename } from "node:path";
import { isSettingsContainer, type Setting, type SettingsContainer } from "#common/host/Setting.ts";
import { listSettingsFiles, readSettingsFile } from "./readSettingsFile.ts";
import { SettingsDictionaryImpl, type SettingsDictionaryProps } from "./SettingsDictionaryImpl.ts";
import type { SettingsPriority } from "./SettingsPriority.ts";

export interface SettingEntry {
  readonly value: Setting;
  readonly dictionary: SettingsDictionaryImpl;
}

/** The settings that hold somewhere: dictionaries, of which the one with the highest priority wins. */
export class SettingsImpl {
  /** The highest priority first, and of the same priority the last one added. */
  private dictionaries: SettingsDictionaryImpl[] = [];

  /** Throws for a priority that has no place here. */
  protected verifyPriority(_priority: SettingsPriority): void {}

  /** Adds a dictionary, in place of the one with the same name, priority and source. */
  addDictionary(props: SettingsDictionaryProps, settings: SettingsContainer): void {
    this.verifyPriority(props.priority);
    this.dropDictionary(props);
    const dictionary = new SettingsDictionaryImpl(props, settings);
    const index = this.dictionaries.findIndex((other) => other.props.priority <= props.priority);
    this.dictionaries.splice(index < 0 ? this.dictionaries.length : index, 0, dictionary);
  }

  /** Does nothing when there is none. */
  dropDictionary({ name, priority, source }: SettingsDictionaryProps): void {
    this.dictionaries = this.dictionaries.filter(
      ({ props }) => props.name !== name || props.priority !== priority || props.source !== source,
    );
  }

  addFile(path: string, priority: SettingsPriority): void {
    const settings = readSettingsFile(path);
    if (!isSettingsContainer(settings)) throw new Error(`${path} has no settings: expected an object of them`);
    this.addDictionary({ name: basename(path), priority, source: path }, settings);
  }

  /** Adds every settings file of a folder. */
  addDirectory(folder: string, priority: SettingsPriority): void {
    for (const path of listSettingsFiles(folder)) this.addFile(path, priority);
  }

  /** The values that a setting has in the dictionaries that hold it, the one that wins first. */
  *getSettingEntries(settingName: string): Iterable<SettingEntry> {
    for (const dictionary of this.dictionaries) {
      const value = dictionary.getSetting(settingName);
      if (value !== undefined) yield { value, dictionary };
    }
  }

  /** All settings that its own dictionaries have, each with the value that wins. */
  toJSON(): SettingsContainer {
    return Object.fromEntries(this.dictionaries.toReversed().flatMap((each) => Object.entries(each.toJSON())));
  }

  /** The value that wins; `undefined` when the setting isn't set. */
  getSetting(settingName: string): Setting | undefined {
    for (const { value } of this.getSettingEntries(settingName)) return value;
    return undefined;
  }
}
