import type { GuidString } from "#core/ids/Guid.ts";
import type { RestartRequest } from "./FrontendToRootMethods.ts";
import type { LogRecordProps } from "./LogRecordProps.ts";
import type { MessageBoxOptions } from "./MessageBoxOptions.ts";

/** What the backend process of a profile may ask of the root. */
export interface BackendToRootMethods {
  /** Starts backend and page again. Without a request the user is asked. */
  restartProfile(request?: Pick<RestartRequest, "showShellDialog">): Promise<void>;
  /** Over the window, if there is one. Returns the index of the button. */
  showMessageBox(options: MessageBoxOptions): Promise<{ readonly response: number }>;
  showErrorBox(errorTitle: string, errorMessage: string): Promise<void>;
  /** Starts a process for work that mustn't harm the backend, and tells the backend where it listens. Returns its id. */
  createSandbox(): Promise<GuidString>;
  /**
   * Asks people whether the local copy of a model may go with so many changes that were never sent. Without a number the copy
   * is damaged, and would be downloaded again.
   */
  confirmCopyRemoval(name: string, changedElementCount?: number): Promise<boolean>;
  /**
   * Returns the token with its type in front, as in "Bearer abc"; "" when no user is signed in. `refused` is a token that a
   * service doesn't take any more: then another one is got, or nobody is signed in any longer.
   */
  getAccessToken(refused?: string): Promise<string>;
  /** The id of the user who is signed in, also without the network. */
  getUserId(): Promise<string | undefined>;
  /** Signs the user in, with the system's browser if need be. */
  signIn(): Promise<void>;
  signOut(): Promise<void>;
  logMessage(record: LogRecordProps): Promise<void>;
  /** An error that nothing in the backend has caught, as `describeError` tells it. */
  reportUnhandledError(error: unknown): Promise<void>;
}
