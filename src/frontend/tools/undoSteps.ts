import { VarnixError } from "#common/VarnixError.ts";
import { ChangeSetStatus } from "#core/errors/ChangeSetStatus.ts";
import { VarnixHubStatus } from "#core/errors/VarnixHubStatus.ts";
import { Logger } from "#core/logging/Logger.ts";
import { AppServices } from "#frontend/AppServices.ts";
import type { BriefcaseConnection } from "#frontend/connection/BriefcaseConnection.ts";
import { FrontendLoggerCategory } from "#frontend/services/FrontendLoggerCategory.ts";
import { NotifyMessageDetails, OutputMessagePriority } from "#frontend/services/NotificationManager.ts";
import { ToolServices } from "./input/ToolServices.ts";
import type { ToolAdmin } from "./ToolAdmin.ts";

/** Takes back the last step of the tool, or else the last change of the model. Resolves to whether there was one. */
export async function undoStep(toolAdmin: ToolAdmin): Promise<boolean> {
  const { activeTool, primitiveTool } = toolAdmin;
  if (activeTool === primitiveTool && (await primitiveTool?.undoPreviousStep())) return true;
  return changeTxns(toolAdmin, (connection) => connection.txns.reverseSingleTxnAsync());
}

export async function redoStep(toolAdmin: ToolAdmin): Promise<boolean> {
  const { activeTool, primitiveTool } = toolAdmin;
  if (activeTool === primitiveTool && (await primitiveTool?.redoPreviousStep())) return true;
  return changeTxns(toolAdmin, (connection) => connection.txns.reinstateTxnAsync());
}

/**
 * Undoes or redoes changes of the selected view's model, and tells people when that fails. Returns `withoutModel` when the
 * model can't be changed.
 */
export async function changeTxns(
  toolAdmin: Pick<ToolAdmin, "finishEditCommandForTxnOperation">,
  change: (connection: BriefcaseConnection) => Promise<unknown>,
  withoutModel = false,
): Promise<boolean> {
  const varnix = AppServices.viewManager.selectedView?.varnix;
  if (!varnix || varnix.isReadonly || !varnix.isBriefcaseConnection()) return withoutModel;
  if (!(await toolAdmin.finishEditCommandForTxnOperation())) return false;
  try {
    await change(varnix);
    return true;
  } catch (error) {
    if (VarnixError.isError(error, ChangeSetStatus.DownloadCancelled)) return false;
    Logger.logError(FrontendLoggerCategory.Package, error);
    // Others may have locked what a redo changes.
    const { localization, notifications } = ToolServices;
    const brief = localization.getLocalizedString("VarnixJs:Errors.UnableToUndoOrRedo");
    const details = VarnixError.isError(error, VarnixHubStatus.PullIsRequired)
      ? localization.getLocalizedString("VarnixJs:Errors.PullIsRequired")
      : error instanceof Error
        ? error.message
        : undefined;
    notifications.outputMessage(new NotifyMessageDetails(OutputMessagePriority.Warning, brief, details));
    return false;
  }
}

/** Finishes the edit command that is open. Resolves to `false`, after a message, when it can't be. */
export async function finishEditCommand({ editCommandHandler }: ToolAdmin): Promise<boolean> {
  try {
    await editCommandHandler?.finishCommand();
    return true;
  } catch (error) {
    const { localization, notifications } = ToolServices;
    const text =
      error instanceof Error
        ? error.message
        : localization.getLocalizedString("VarnixJs:Errors.UnableToFinishActiveEditCommand");
    notifications.outputMessage(new NotifyMessageDetails(OutputMessagePriority.Warning, text));
    return false;
  }
}
