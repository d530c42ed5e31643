import type { LoggerLevelsConfig } from "#core/logging/Logger.ts";
import type { ApplicationConfig } from "./ApplicationConfig.ts";
import type { ServiceAddresses } from "./ServiceAddresses.ts";

export type ThemePreference = "os" | "light" | "dark";

/** The user's choices that shape the page from its first moment. */
export interface WindowSettings {
  readonly theme: ThemePreference;
  readonly autoHideUi: boolean;
  readonly autoCollapseUnpinnedPanels: boolean;
  readonly unitSystem: string;
  readonly language: string;
}

/** Environment variables that the page gets. */
export const frontendEnvironmentNames = [
  "LUMARO_IN_E2E_TESTS",
  "LUMARO_E2E_SKIP_LOGIN",
  "LUMARO_E2E_FEATURE_FLAGS",
  "LUMARO_CLIENT_ID",
  "LUMARO_ERROR_REPORTING_SAMPLE_RATE",
  "LUMARO_FORCE_ENABLE_SENTRY",
  "LUMARO_DISABLE_ERROR_REPORTING",
  "LUMARO_FORCE_AMPLITUDE_KEY",
  "VRNX_URL_PREFIX",
] as const;

/** What the root gives the page at its start. It never changes while the page is there. */
export interface FrontendInitOptions {
  /** Absent when no app was started with the host. */
  readonly appConfig?: ApplicationConfig;
  readonly env: Readonly<Partial<Record<(typeof frontendEnvironmentNames)[number], string>>>;
  /** The project to open. */
  readonly daxelId?: string;
  readonly appIsPackaged: boolean;
  readonly isDevModeEnabled: boolean;
  readonly isPrerelease: boolean;
  readonly versions: { readonly lumaro: string; readonly lumaroBuild: string };
  readonly language: string;
  /** As Node names it, such as "darwin". */
  readonly platform: string;
  readonly amplitudeSessionId: number;
  readonly windowSettings: WindowSettings;
  readonly loggerLevels?: LoggerLevelsConfig;
  /** Absent in a build without cloud services. */
  readonly services?: ServiceAddresses;
}
