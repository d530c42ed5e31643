import type { LumaroApiKeys } from "./LumaroApiKeys.ts";

/** What the root tells the backend process of a profile. */
export interface RootToBackendEvents {
  /** The backend ends itself, after it has put updates of apps in place when asked to. */
  onQuitRequest(applyAppUpdates: boolean): void;
  /** A sign-in that the user hasn't completed ends. */
  onSignInWindowClosed(): void;
  /** Only when there is no window. */
  onConnectionStatusChange(isOnline: boolean): void;
  onLumaroApiKeysChanged(keys: LumaroApiKeys): void;
}

/** An app that the profile runs besides its startup app. */
export interface SessionPlugin {
  readonly id: string;
  readonly offlineModeSupported?: boolean;
  /** It has kept the host from responding, and isn't started. */
  readonly hasHung?: boolean;
}

/** What the root asks the backend process. */
export interface RootToBackendMethods {
  getSessionPlugins(): Promise<readonly SessionPlugin[] | undefined>;
}
