import { checkEventReady } from "#product/state/applicationEvents.ts";
import { useAppState } from "#product/state/useAppState.ts";
import { UiFramework } from "#ui/framework/UiFramework.ts";
import { forgetOpenModel } from "./openModelRecord.ts";

/** Why the open model is closed. */
export type CloseReason = "changingVarnix" | "changingDaxel" | "deletingBriefcase";

/** Closes the open model, unless somebody with unsaved work objects. Returns whether no model is open any more. */
export async function closeConnection(_reason: CloseReason): Promise<boolean> {
  const connection = UiFramework.getVarnixConnection();
  if (!connection) return true;
  if (!(await checkEventReady("closeModel"))) return false;
  // Somebody may have closed it while people were asked.
  if (UiFramework.getVarnixConnection() === connection) {
    forgetOpenModel();
    UiFramework.setVarnixConnection(undefined);
    useAppState.setState({ varnix: undefined });
  }
  if (connection.isOpen) await connection.close();
  return true;
}
