import { LumaroIpcApp } from "#product/ipc/LumaroIpcApp.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";

/** Stores a preference for the next start. What the screens show has changed already: a failure is only reported. */
export function savePreference(name: string, value: unknown): void {
  LumaroIpcApp.callRoot.saveUserPreferences({ [name]: value }).catch(reportFailure);
}
