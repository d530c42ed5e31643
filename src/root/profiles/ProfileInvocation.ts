import type { BackendInitOptions } from "#common/host/BackendInitOptions.ts";
import type { ProfileBrowserWindow } from "#root/windows/ProfileBrowserWindow.ts";
import type { ProfileBackend } from "./ProfileBackend.ts";

/** The profile that this process runs. */
export interface ProfileInvocation {
  readonly profileName: string;
  /** Handed to the backend as they are. */
  readonly initOptions: BackendInitOptions;
  launchedBackend?: ProfileBackend;
  /** Absent in headless runs, and after a window was closed that was only there for the sign-in. */
  launchedRenderer?: ProfileBrowserWindow;
}
