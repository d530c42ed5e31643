import { timeoutResolve } from "#core/time/timeoutResolve.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";
import { checkEventReady } from "#product/state/applicationEvents.ts";
import { useAppState } from "#product/state/useAppState.ts";
import { useConnectivityStatus } from "#product/state/useConnectivityStatus.ts";
import { UiFramework } from "#ui/framework/UiFramework.ts";
import { isShared } from "./openBriefcase.ts";
import { forgetOpenModel } from "./openModelRecord.ts";
import { maybeReleaseAllLocks } from "./pendingChanges.ts";

/** A network that doesn't answer keeps nobody in a model. */
const maxWaitForHubMs = 2000;

/** Why the open model is closed. */
export type CloseReason = "changingVarnix" | "changingDaxel" | "deletingBriefcase";

/** Closes the open model, unless somebody refuses because of unsaved work. Returns whether no model is open any more. */
export async function closeConnection(_reason: CloseReason): Promise<boolean> {
  const connection = UiFramework.getVarnixConnection();
  if (!connection) return true;
  if (!(await checkEventReady("closeModel"))) return false;
  await giveLocksBack(connection);
  // Somebody may have closed it while people were asked.
  if (UiFramework.getVarnixConnection() === connection) {
    forgetOpenModel();
    UiFramework.setVarnixConnection(undefined);
    useAppState.setState({ varnix: undefined });
  }
  if (connection.isOpen) await connection.close();
  return true;
}

/** An edit that failed may have left locks: others would wait for them until this model is open again. */
async function giveLocksBack(connection: VarnixConnection): Promise<void> {
  const canReachHub = useAppState.getState().user !== undefined && useConnectivityStatus.getState().isOnline !== false;
  if (!connection.isOpen || connection.isReadonly || !isShared(connection) || !canReachHub) return;
  await timeoutResolve(maybeReleaseAllLocks().catch(reportFailure), maxWaitForHubMs, undefined);
}
