import type { LoggerLevelsConfig } from "#core/logging/Logger.ts";
import type { ApplicationConfig } from "./ApplicationConfig.ts";
import type { ServiceAddresses } from "./ServiceAddresses.ts";
import type { SessionApp } from "./SessionApp.ts";

/** With what the root starts the backend of a profile: the value of its argument "--initState", as JSON. */
export interface BackendInitOptions {
  /** Absent when no app was started with the host. */
  readonly applicationConfig?: ApplicationConfig;
  /** Folders of apps that are loaded from disk instead of their installed versions. */
  readonly localAppOverrides?: readonly string[];
  /** The apps of the profile: the startup app, if there is one, then its plugins. */
  readonly apps?: readonly SessionApp[];
  readonly versions: { readonly lumaro: string };
  readonly loggerLevels?: LoggerLevelsConfig;
  readonly profileName?: string;
  /** The folder for all that the backends of this machine's profiles keep. */
  readonly cacheDir?: string;
  /** The project to open. */
  readonly daxelId?: string;
  /** Absent in a build without cloud services. */
  readonly services?: ServiceAddresses;
}
