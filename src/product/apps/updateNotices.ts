/*
 * Asks the root process whether an app was updated or rolled back, and turns the answer into a
 * notice. The set of app ids lasts as long as the page and keeps a second notice for the same app
 * away. Failures end up in the log as warnings, so callers need not handle them.
 */
import { type AppUpdateDetails, lumaroAppId } from "#common/host/AppUpdates.ts";
import { LogCategory } from "#common/host/LogCategory.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { Logger } from "#core/logging/Logger.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { NotifyMessageDetails, OutputMessagePriority } from "#frontend/services/NotificationManager.ts";
import { DaxelLumaroLocalization } from "#localization/DaxelLumaroLocalization.ts";
import { LumaroIpcApp } from "#product/ipc/LumaroIpcApp.ts";

const { callRoot } = LumaroIpcApp;
/** The apps whose update people have been told of. */
const updateNotificationsShown = new Set<string>();

/** Tells people once that an app, or the host itself, has another version than in their last session. Never rejects. */
export async function showPendingUpdateNotification(appId: string): Promise<void> {
  if (updateNotificationsShown.has(appId)) return;
  try {
    const update = await callRoot.getAppUpdateInfo(appId);
    if (!update?.hasUpdated) return;
    Logger.logInfo(LogCategory.Frontend, `Update info for app '${appId}'`, { ...update });
    // `||` rather than `??`, so that an empty title also gives way to the id.
    const appName = appId === lumaroAppId ? "Lumaro" : (await callRoot.getAppTitle(appId)) || appId;
    // Another call may have been quicker.
    if (updateNotificationsShown.has(appId)) return;
    // A rollback is announced even without a version, but an update without one is not.
    if (!update.rolledBack && !update.version) {
      const message = `Update marker found for app '${appId}' but version is missing, skipping update toaster`;
      Logger.logWarning(LogCategory.Frontend, message);
      return;
    }
    // Nothing is awaited between the check above and this line, so two calls that overlap cannot
    // both pass. The earlier returns leave the app unmarked, and a later call asks the root again.
    updateNotificationsShown.add(appId);
    VarnixApp.notifications.outputMessage(createNotice(appName, update));
  } catch (error) {
    const details = { error: CorvaneError.getErrorMessage(error) };
    Logger.logWarning(LogCategory.Frontend, `Failed to show update notification for app '${appId}'`, details);
  }
}

function createNotice(appName: string, update: AppUpdateDetails): NotifyMessageDetails {
  // The version meant for display wins; the plain one stands in when it is missing.
  const version = update.displayVersion ?? update.version;
  const translate = (key: string, values?: object) =>
    DaxelLumaroLocalization.translate(`DaxelLumaro:appUpdates.${key}`, { ...values });
  if (update.rolledBack) {
    // Without a reason from the root, the notice has no second line.
    const reason = update.rollbackReason && translate("reason", { reason: update.rollbackReason });
    return new NotifyMessageDetails(
      OutputMessagePriority.Warning,
      translate("rolledBack", { appName, version }),
      reason,
    );
  }
  const link = update.releaseNotesUrl && createLink(translate("whatsNew"), update.releaseNotesUrl);
  const message = translate("updated", { appName, version });
  // `link` may be an empty string when the address is one; `|| undefined` then leaves the details
  // out.
  return new NotifyMessageDetails(OutputMessagePriority.Success, message, link || undefined);
}

/** The host opens it in the person's browser. */
function createLink(label: string, address: string): HTMLElement {
  const link = document.createElement("a");
  link.className = "dxu-anchor";
  link.textContent = label;
  link.href = address;
  link.target = "_blank";
  return link;
}
