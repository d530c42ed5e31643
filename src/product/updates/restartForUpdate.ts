/*
 * Announces the closing to the root process, asks the apps, and then either restarts with the
 * updates or takes the announcement back. Success returns early; a refusal and an error both go on
 * to the cancelling call at the end.
 */
import { LogCategory } from "#common/host/LogCategory.ts";
import { Logger } from "#core/logging/Logger.ts";
import { LumaroIpcApp } from "#product/ipc/LumaroIpcApp.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";
import { handOverOpenModel } from "#product/models/openModelRecord.ts";
import { checkEventReady } from "#product/state/applicationEvents.ts";
import { isAtHome } from "#product/state/isAtHome.ts";

const { callRoot } = LumaroIpcApp;

/** What the update is of. */
export type UpdateType = "lumaro" | "app";

/** Starts the host again with its updates, unless an app refuses because of unsaved work. Never rejects. */
export async function restartForUpdate(updateType: UpdateType): Promise<void> {
  Logger.logTrace(LogCategory.Frontend, "Restart requested for downloaded Lumaro update.");
  try {
    await callRoot.startAppClose(updateType === "lumaro" ? "lumaro_update_restart" : "app_update_restart");
    if (await checkEventReady("close")) {
      const message = "Closing Lumaro to update itself. Lumaro will restart after the update.";
      Logger.logTrace(LogCategory.Frontend, message);
      // The model is handed over before the call that ends this run, and only away from home.
      if (!isAtHome()) handOverOpenModel();
      await callRoot.updateAndRestart();
      return;
    }
    Logger.logTrace(LogCategory.Frontend, "App prevented Lumaro from updating and restarting.");
  } catch (error) {
    reportFailure(error);
  }
  // Runs even if startAppClose itself has failed. Its own rejection is reported too, which is why
  // callers needn't catch anything.
  await callRoot.cancelAppClose().catch(reportFailure);
}
