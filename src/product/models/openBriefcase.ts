import type { VarnixRecord } from "#clients/models/hubRecords.ts";
import { SchemaState } from "#common/element/SchemaState.ts";
import type { OpenBriefcaseProps } from "#common/ipc/IpcAppFunctions.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { DbResult } from "#core/database/DbResult.ts";
import { VarnixHubStatus } from "#core/errors/VarnixHubStatus.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { Guid } from "#core/ids/Guid.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { BriefcaseConnection } from "#frontend/connection/BriefcaseConnection.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { NotifyMessageDetails, OutputMessagePriority } from "#frontend/services/NotificationManager.ts";
import { LumaroIpcApp } from "#product/ipc/LumaroIpcApp.ts";
import { trackInternalAnalyticsEvent } from "#product/logging/trackInternalAnalyticsEvent.ts";
import { useAppState } from "#product/state/useAppState.ts";
import { useDraftState } from "#product/state/useDraftState.ts";
import { text } from "#product/texts.ts";
import { UiFramework } from "#ui/framework/UiFramework.ts";
import { forgetOpenModel, readOpenModelRecord, rememberOpenModel } from "./openModelRecord.ts";

export interface OpenModelProps extends OpenBriefcaseProps {
  /** As people know it. By default the file says how it is called. */
  readonly name?: string;
}

/** Opens a local copy of a model, and has the whole page work on it. */
export async function openBriefcase(
  { name: knownName, ...props }: OpenModelProps,
  upgradeSchemas = false,
): Promise<BriefcaseConnection> {
  const { ipcCall } = LumaroIpcApp;
  const connection = await openFile(props, upgradeSchemas);
  UiFramework.setVarnixConnection(connection);
  noteOpenModel(connection, knownName);
  const { varnixId: id } = connection;
  await ipcCall.setBriefcase(connection.key);
  useDraftState.getState().resetDraft();
  trackInternalAnalyticsEvent({ event_name: "Varnix opened", varnix_id: id, daxel_id: connection.daxelId });
  return connection;
}

/** Also notes which models apps open and close. */
export function followOpenModel(): void {
  UiFramework.onVarnixConnectionChanged.addListener((connection) => noteOpenModel(connection));
}

function noteOpenModel(connection: VarnixConnection | undefined, name = connection?.name ?? ""): void {
  const id = connection?.varnixId;
  useAppState.setState({ varnix: id && isShared(connection) ? { id, name } : undefined });
  const fileName = connection instanceof BriefcaseConnection ? connection.fileName : undefined;
  if (fileName !== undefined) rememberOpenModel({ name, fileName });
  else forgetOpenModel();
}

/** Why a file can be read only, by the results of opening it for writing. */
const viewOnlyReasons = [
  [DbResult.QO_SQLITE_BUSY, "viewOnly.held"],
  [DbResult.QO_SQLITE_FULL, "diskFull"],
  [DbResult.QO_SQLITE_READONLY, "viewOnly.protected"],
  // New schemas need a lock.
  [VarnixHubStatus.NoAnswer, "noAnswer"],
  // No file can be made beside it.
  [DbResult.QO_SQLITE_CANTOPEN, "viewOnly.protected"],
  // It may still be one that this version can read.
  [VarnixStatus.VersionTooNew, "fileTooNew"],
] as const;

/** Opens a file for reading when it can't be written to, and tells people. */
async function openFile(props: OpenBriefcaseProps, upgradeSchemas: boolean): Promise<BriefcaseConnection> {
  try {
    if (upgradeSchemas) await upgradeFile(props);
    return await BriefcaseConnection.openFile(props);
  } catch (error) {
    const reason = viewOnlyReasons.find(([result]) => VarnixError.isError(error, result))?.[1];
    if (props.readonly || !reason) throw error;
    const connection = await BriefcaseConnection.openFile({ ...props, readonly: true });
    const message = new NotifyMessageDetails(OutputMessagePriority.Warning, text("viewOnly.title"), text(reason));
    AppServices.notifications.outputMessage(message);
    return connection;
  }
}

async function upgradeFile(props: OpenBriefcaseProps): Promise<void> {
  const state = await LumaroIpcApp.ipcCall.upgradeSchemas(props);
  if (state === SchemaState.TooOld) throw new VarnixError(VarnixStatus.VersionTooOld, props.fileName);
  if (state === SchemaState.TooNew) throw new VarnixError(VarnixStatus.VersionTooNew, props.fileName);
}

/** Shows the name that the hub has for the open model, if it is this one. */
export function renameOpenModel({ id, name }: Pick<VarnixRecord, "id" | "name">): void {
  if (useAppState.getState().varnix?.id !== id) return;
  useAppState.setState({ varnix: { id, name } });
  const record = readOpenModelRecord();
  if (record) rememberOpenModel({ ...record, name });
}

/** Whether a model belongs to a project: others see what is sent of its changes. */
export function isShared({ daxelId }: VarnixConnection): boolean {
  return daxelId !== undefined && daxelId !== Guid.empty;
}
