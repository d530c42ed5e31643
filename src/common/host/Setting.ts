/** The value of a setting: anything that JSON can hold. */
export type Setting =
  null | boolean | number | string | readonly Setting[] | { readonly [member: string]: Setting | undefined };

/** Settings by their full names: the prefix of their schema, a slash and their key. */
export type SettingsContainer = { readonly [settingName: string]: Setting | undefined };

export function isSettingsContainer(value: unknown): value is SettingsContainer {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

export type SettingType = "boolean" | "integer" | "number" | "string" | "array" | "object" | "null";

/**
 * What is known of a setting, or of a type that settings share. Titles and descriptions may name localized texts, as in
 * "%{Inspections:title}".
 */
export interface SettingDefinition {
  /** If there are several types, the first one gives the default. */
  type: SettingType | readonly SettingType[];
  default?: Setting;
  /** What the elements of an array are. */
  items?: SettingDefinition;
  /** The full name of the type that this one builds on. */
  extends?: string;
  /** The members of an object. */
  properties?: Readonly<Record<string, SettingDefinition>>;
  required?: readonly string[];
  /** The values of all dictionaries hold together, not just the one that wins. */
  combineArray?: boolean;
  /** Its name for people. */
  title?: string;
  description?: string;
  /** All values that it can have. */
  enum?: readonly Setting[];
  /** What people read for them, in the same order. */
  enumTitles?: readonly string[];
  minimum?: number;
  maximum?: number;
}

/** Definitions that are known under a common prefix. */
export interface SettingGroup {
  readonly schemaPrefix: string;
  /** Its name for people. */
  readonly title?: string;
  readonly description?: string;
  readonly settingDefs?: Readonly<Record<string, SettingDefinition>>;
  readonly typeDefs?: Readonly<Record<string, SettingDefinition>>;
}

/** The setting in which shared ones are kept with who changed them last: `SettingChange` records by name. */
export const SETTING_CHANGES_NAME = "settings/changes";

export interface SettingChange {
  /** The name of the person, as others know it. */
  readonly user?: string;
  /** In ISO 8601. */
  readonly time: string;
}
