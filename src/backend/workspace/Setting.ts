/** The value of a setting: anything that JSON can hold. */
export type Setting =
  null | boolean | number | string | readonly Setting[] | { readonly [member: string]: Setting | undefined };

/** Settings by their full names: the prefix of their schema, a slash and their key. */
export type SettingsContainer = { readonly [settingName: string]: Setting | undefined };

export function isSettingsContainer(value: unknown): value is SettingsContainer {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}
