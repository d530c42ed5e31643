import type { LumaroApiKeys } from "#common/host/LumaroApiKeys.ts";

/** What the root tells the other processes of a profile. */
export interface ProfileEvents {
  onConnectionStatusChange(isOnline: boolean): void;
  onLumaroApiKeysChanged(keys: LumaroApiKeys): void;
}

/** What sends messages to the running processes of the active profile. */
export interface ProfileReceivers {
  readonly launchedBackend?: { readonly send: ProfileEvents };
  /** Absent in headless runs. */
  readonly launchedRenderer?: { readonly send: ProfileEvents };
}
