import type { SettingsSchemasImpl } from "#backend/workspace/SettingsSchemasImpl.ts";

/** What workspaces and databases in containers need of the process around them. The host sets it while it runs. */
export const cloudHost: {
  /** The root of all caches. */
  cacheDir?: string;
  /** The folder of the profile, which no other process uses at the same time. */
  profileDir?: string;
  /** All settings that are known. */
  settingsSchemas?: SettingsSchemasImpl;
  /** Signs the user of this process in; without it, nobody makes containers here. */
  authorizationClient?: { getAccessToken(): Promise<string> };
  /** The name that others see when the user of this process holds a lock. */
  userMoniker?: string;
} = {};
