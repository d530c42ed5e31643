import { useEffect, useReducer } from "react";
import { getHostBridge } from "#common/host/HostBridge.ts";
import { type BackendStatus, HostRpcInterface } from "#common/host/HostRpcInterface.ts";
import type { HostStatus } from "#common/host/HostStatus.ts";
import type { LogRecordProps } from "#common/host/LogRecordProps.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { timeoutResolve } from "#core/time/timeoutResolve.ts";
import { backendSocket } from "#product/ipc/backendSocket.ts";
import { LumaroIpcApp } from "#product/ipc/LumaroIpcApp.ts";
import { useConnectivityStatus } from "#product/state/useConnectivityStatus.ts";

/** What the page has learned of the host. What isn't known yet is absent. */
export interface HostView {
  readonly root?: Omit<HostStatus, "isOnline" | "logRecords">;
  readonly backend?: BackendStatus;
  /** Ids of the startup app and its plugins. */
  readonly apps?: readonly string[];
  readonly isOnline?: boolean;
  readonly logRecords: readonly LogRecord[];
  /** Why the root or the backend doesn't answer. */
  readonly rootFailure?: string;
  readonly backendFailure?: string;
  /** It is connected, and has been busy for long. The code of an app may never come to an end there. */
  readonly isBackendSilent?: boolean;
}

export interface LogRecord extends LogRecordProps {
  /** Counts the records that this page has seen. */
  readonly number: number;
}

type Change = Partial<HostView> | ((view: HostView) => Partial<HostView>);

/** Older records are in the log file. */
const shownRecords = 200;

/** Large imports take the backend some seconds. */
const silenceMs = 30_000;
/** Between two questions whether the backend still answers. */
const pauseMs = 10_000;

const { callRoot, ipcCall, rootProcessEvents } = LumaroIpcApp;

/** Asks root and backend, and follows what changes. */
export function useHost(): HostView {
  const [view, update] = useReducer(applyChange, { logRecords: [] });
  const { isOnline } = useConnectivityStatus();
  useEffect(() => watchHost(update), []);
  return { ...view, isOnline };
}

function applyChange(view: HostView, change: Change): HostView {
  return { ...view, ...(typeof change === "function" ? change(view) : change) };
}

/** Starts again what doesn't answer. */
export function reload({ isBackendSilent }: HostView): void {
  if (isBackendSilent) void callRoot.restartProfile({ requestType: "silence" });
  else location.reload();
}

/** Returns a function that ends it. */
function watchHost(update: (change: Change) => void): () => void {
  let lastNumber = 0;
  const toLogRecord = (record: LogRecordProps): LogRecord => ({ ...record, number: ++lastNumber });

  const askRoot = async (): Promise<void> => {
    // Records that came before the answer are in it, and none that comes later.
    const { isOnline: _, logRecords, ...root } = await callRoot.getHostStatus();
    update({ root, logRecords: logRecords.map(toLogRecord) });
  };
  const askBackend = async (): Promise<void> => {
    const [backend, plugins = []] = await Promise.all([
      HostRpcInterface.getClient().getBackendStatus(),
      ipcCall.getSessionPlugins(),
    ]);
    const { appConfig } = getHostBridge()._rootProcess.initOptions;
    update({ backend, apps: [...(appConfig ? [appConfig.appId] : []), ...plugins.map(({ id }) => id)] });
  };

  let isOver = false;
  const watchBackend = async (): Promise<void> => {
    if (isOver) return;
    const answer = HostRpcInterface.getClient().getBackendStatus();
    if ((await timeoutResolve(answer, silenceMs, undefined)) === undefined) {
      update({ isBackendSilent: true });
      await answer;
      update({ isBackendSilent: false });
    }
    setTimeout(() => watchBackend().catch(failBackend), pauseMs);
  };

  const failRoot = (error: unknown): void => update({ rootFailure: CorvaneError.getErrorMessage(error) });
  const failBackend = (error: unknown): void => update({ backendFailure: CorvaneError.getErrorMessage(error) });

  const removers = [
    rootProcessEvents.onLogToDevConsole((record) =>
      update(({ logRecords }) => ({ logRecords: [...logRecords, toLogRecord(record)].slice(-shownRecords) })),
    ),
    backendSocket.onClosed.addListener(() => {
      failBackend("The connection has ended");
      // Mostly the root has ended before: nothing else would tell.
      askRoot().catch(failRoot);
    }),
  ];
  askRoot().catch(failRoot);
  askBackend().then(watchBackend).catch(failBackend);
  return () => {
    isOver = true;
    for (const remove of removers) remove();
  };
}
