import type { DowngradeState, HostUpdateState } from "./AppUpdates.ts";
import type { LogRecordProps } from "./LogRecordProps.ts";
import type { LumaroApiKeys } from "./LumaroApiKeys.ts";

/** What the root tells the page. */
export interface RootEvents {
  /** The page shuts its apps down. */
  onShutdown(): void;
  /** Somebody has started the host once more, to open this project. */
  onDaxelRequested(daxelId: string): void;
  onConnectionStatusChange(isOnline: boolean): void;
  onLumaroApiKeysChanged(keys: LumaroApiKeys): void;
  /** Called with the new token; with "" when the user is signed out. */
  onAccessTokenChanged(accessToken: string): void;
  /** `undefined` when there is no access token any more. */
  onAccessTokenExpirationChanged(expiry: Date | undefined): void;
  /** A record for the developer console. */
  onLogToDevConsole(record: LogRecordProps): void;
  onAppDowngrade(state: DowngradeState): void;
  onUpdate(state: HostUpdateState): void;
}

/** What the root asks the page. */
export interface RootToFrontendMethods {
  /** Whether the window may close; the page may ask the user first. */
  cleanupForClose(): Promise<boolean>;
  /** Resolves when the apps, which `onShutdown` ends, have ended. */
  waitForShutdown(): Promise<unknown>;
}
