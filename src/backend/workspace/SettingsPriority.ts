/** Which dictionary of settings wins: the higher one. */
export const SettingsPriority = {
  defaults: 100,
  application: 200,
  organization: 300,
  daxel: 400,
  varnix: 500,
} as const;
/** Dictionaries may also lie between the members. */
export type SettingsPriority = number;
