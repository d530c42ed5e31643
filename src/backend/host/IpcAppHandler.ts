import { BriefcaseDb } from "#backend/db/BriefcaseDb.ts";
import { SnapshotDb } from "#backend/db/SnapshotDb.ts";
import { VarnixDb } from "#backend/db/VarnixDb.ts";
import type { VarnixConnectionProps } from "#common/element/Varnix.ts";
import type { VarnixRpcProps } from "#common/element/VarnixRpcProps.ts";
import type {
  IpcAppFunctions,
  OpenBriefcaseProps,
  OpenSnapshotOptions,
  TxnState,
} from "#common/ipc/IpcAppFunctions.ts";
import { ipcAppStrings } from "#common/ipc/ipcChannels.ts";
import { VarnixNotFoundResponse } from "#common/rpc/RpcControlResponse.ts";
import type { TileTreeContentIds } from "#common/tile/TileProps.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { Logger } from "#core/logging/Logger.ts";
import type { LoggingMetaData } from "#core/logging/LoggingMetaData.ts";
import { LogLevel } from "#core/logging/LogLevel.ts";

import { IpcHandler } from "./IpcHandler.ts";
import { cancelTileContentRequests } from "./tiles/tileRequests.ts";
import { VarnixHost } from "./VarnixHost.ts";

/** The library's application interface for the page. */
export class IpcAppHandler extends IpcHandler implements IpcAppFunctions {
  readonly channelName = ipcAppStrings.functionChannel;

  async log(_timestamp: number, level: LogLevel, category: string, message: string, metaData?: unknown): Promise<void> {
    writeLog.get(level)?.(category, message, typeof metaData === "object" ? (metaData ?? undefined) : undefined);
  }

  async openSnapshot(fileName: string, { key }: OpenSnapshotOptions = {}): Promise<VarnixConnectionProps> {
    const path = resolveFileName(fileName);
    const db = findOpen(path, key, (open) => open instanceof SnapshotDb) ?? SnapshotDb.openFile(path, { key });
    db.nativeDb.startThreads();
    return db.getConnectionProps();
  }

  async openBriefcase({
    fileName,
    key,
    readonly = false,
  }: OpenBriefcaseProps): Promise<VarnixConnectionProps & { readonly briefcaseId: number }> {
    const path = resolveFileName(fileName);
    const isSame = (open: VarnixDb) => open instanceof BriefcaseDb && open.isReadonly === readonly;
    const db = findOpen(path, key, isSame) ?? BriefcaseDb.open(path, { key, readonly });
    db.nativeDb.startThreads();
    return { ...db.getConnectionProps(), briefcaseId: db.nativeDb.getBriefcaseId() };
  }

  async closeVarnix(key: string): Promise<void> {
    VarnixDb.tryFindByKey(key)?.close();
  }

  async toggleGraphicalEditingScope(key: string, startSession: boolean): Promise<boolean> {
    return VarnixDb.findByKey(key).nativeDb.setGeometricModelTrackingEnabled(startSession).result;
  }

  async getTxnState(key: string): Promise<TxnState> {
    const { hasPendingTxns, store } = VarnixDb.findByKey(key).nativeDb.txns;
    return { hasPendingTxns, isUndoPossible: hasPendingTxns, isRedoPossible: store.readAll(true).length > 0 };
  }

  async reverseTxns(key: string, count: number): Promise<void> {
    expectDone(VarnixDb.findByKey(key).nativeDb.txns.reverseTxns(count), "The last changes could not be undone");
  }

  async reinstateTxn(key: string): Promise<void> {
    expectDone(VarnixDb.findByKey(key).nativeDb.txns.reinstateTxn(), "The last changes could not be redone");
  }

  async cancelTileContentRequests(model: VarnixRpcProps, requests: readonly TileTreeContentIds[]): Promise<void> {
    cancelTileContentRequests(model, requests);
  }

  async cancelElementGraphicsRequests(key: string, requestIds: readonly string[]): Promise<void> {
    VarnixDb.findByKey(key).nativeDb.tiles.cancelElementGraphicsRequests(requestIds);
  }

  async reverseAllTxn(key: string): Promise<void> {
    const db = VarnixDb.findByKey(key);
    // Schemas may go too.
    db.clearCaches();
    expectDone(db.nativeDb.txns.reverseAll(), "The local changes could not be undone");
  }
}

/** Nothing to undo or redo is no error. */
function expectDone(status: VarnixStatus, message: string): void {
  if (status !== VarnixStatus.Success && status !== VarnixStatus.NotFound) throw new VarnixError(status, message);
}

const writeLog = new Map<LogLevel, (category: string, message: string, metaData?: LoggingMetaData) => void>([
  [LogLevel.Error, Logger.logError],
  [LogLevel.Warning, Logger.logWarning],
  [LogLevel.Info, Logger.logInfo],
  [LogLevel.Trace, Logger.logTrace],
]);

/** A page can open what the host lets it, not just any file of the user. */
function resolveFileName(fileName: string): string {
  const path = VarnixHost.snapshotFileNameResolver?.tryResolveFileName(fileName);
  if (path === undefined) throw new VarnixNotFoundResponse(`There is no model "${fileName}" to open`);
  return path;
}

/** A page that was loaded anew goes on with the models that the one before had opened. */
function findOpen(path: string, key: string | undefined, isWanted: (db: VarnixDb) => boolean): VarnixDb | undefined {
  const db = key === undefined ? VarnixDb.findByFilename(path) : VarnixDb.tryFindByKey(key);
  return db?.isOpen && db.pathName === path && isWanted(db) ? db : undefined;
}
