import { mkdtempSync, rmSync } from "node:fs";
import { availableParallelism, loadavg, tmpdir } from "node:os";
import { join } from "node:path";
import { setFlagsFromString } from "node:v8";
import type { RootToBackendEvents } from "#common/host/RootToBackend.ts";
import { createIpcDispatcher } from "#common/ipc/createIpcDispatcher.ts";
import { InternetConnectivityStatus } from "#common/ipc/InternetConnectivityStatus.ts";
import { IpcWebSocketBackend } from "#common/ipc/IpcWebSocketBackend.ts";
import { describeError } from "#common/ipc/ipcErrors.ts";
import { initializeRpcOverIpc } from "#common/rpc/ipc/initializeIpc.ts";
import { RpcManager } from "#common/rpc/RpcManager.ts";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { VarnixNative } from "#native/VarnixNative.ts";
import { offerToApps } from "./apps/offerToApps.ts";
import { ModelFiles } from "./host/ModelFiles.ts";
import { NativeHost } from "./host/NativeHost.ts";
import { VarnixHost } from "./host/VarnixHost.ts";
import { appBackends } from "./process/appBackends.ts";
import { backendInitOpts } from "./process/backendInitOpts.ts";
import { forwardLogs } from "./process/forwardLogs.ts";
import { ipcHandlers, rpcInterfaces } from "./process/interfaces.ts";
import { adoptPageSockets } from "./process/pageSockets.ts";
import { callRoot, rootConnection } from "./process/rootConnection.ts";
import { closeBackend, onBackendShutdown } from "./process/shutdown.ts";
import { createSilenceError, HttpHub } from "./sync/hub/HttpHub.ts";
import { BlobContainer } from "./workspace/cloud/BlobContainerService.ts";
import { HttpBlobService } from "./workspace/cloud/HttpBlobService.ts";

// Each thread optimizes its own code and frees its own memory. With the engine's defaults, which are 3000 runs, 500 runs and a few
// MB, that takes a sixth of the processor time in which a model opens.
setFlagsFromString("--invocation-count-for-turbofan=100000");
setFlagsFromString("--invocation-count-for-osr=50000");
setFlagsFromString("--initial-old-space-size=80");

forwardLogs(backendInitOpts?.loggerLevels);

for (const event of ["uncaughtException", "unhandledRejection"]) {
  process.on(event, (error: unknown) => {
    UnexpectedErrors.handle(error);
    callRoot.reportUnhandledError(describeError(error, true)).catch(() => {});
  });
}

// The root decides when this process ends: an interrupt in the terminal reaches both.
process.on("SIGINT", () => {});
process.once("disconnect", closeBackend);
const quitEvent: keyof RootToBackendEvents = "onQuitRequest";
rootConnection.on(quitEvent, async () => {
  await closeBackend();
  process.exit();
});
const connectivityEvent: keyof RootToBackendEvents = "onConnectionStatusChange";
rootConnection.on(connectivityEvent, (isOnline) => {
  const { Online, Offline } = InternetConnectivityStatus;
  NativeHost.overrideInternetConnectivity(isOnline ? Online : Offline);
});

const pageSocket = new IpcWebSocketBackend();
for (const [channel, handlers] of Object.entries(ipcHandlers)) {
  const dispatch = createIpcDispatcher(handlers, channel, true);
  pageSocket.handle(channel, (_event, methodName, ...args) => dispatch(methodName, ...args));
  rootConnection.handle(channel, (methodName, ...args) => dispatch(String(methodName), ...args));
}
for (const [definition, implementation] of rpcInterfaces) RpcManager.registerImpl(definition, implementation);
initializeRpcOverIpc(
  pageSocket,
  rpcInterfaces.map(([definition]) => definition),
);
adoptPageSockets();

// The page is about to open a model.
VarnixNative.startThreads(loadavg()[0] >= availableParallelism());

onBackendShutdown(() => NativeHost.shutdown());
offerToApps(import.meta.url);
onBackendShutdown(() => appBackends.deactivateAll());
const { profileName, cacheDir = makeTemporaryFolder(), services } = backendInitOpts ?? {};
const getAccessToken = (refused?: string) => callRoot.getAccessToken(refused);
const getHubToken = async (refused?: string) => {
  const accessToken = await getAccessToken(refused);
  // People who are signed in needn't sign in again: the services give out no token for now.
  if (!accessToken && (await callRoot.getUserId())) throw createSilenceError("There is no access token for now");
  return accessToken;
};
const cloud = services && {
  authorizationClient: { getAccessToken, getUserId: () => callRoot.getUserId() },
  hubAccess: new HttpHub(services.hub, getHubToken),
};
if (services) BlobContainer.service = new HttpBlobService(services.containers);
try {
  await NativeHost.startup({ ipcHost: { socket: pageSocket }, varnixHost: { cacheDir, profileName, ...cloud } });
  VarnixHost.snapshotFileNameResolver = new ModelFiles(VarnixHost.modelDir);
} catch (error) {
  // Half a backend would answer with errors that lead nowhere. The root tells the user, and offers to start again.
  await callRoot.reportUnhandledError(describeError(error, true)).catch(() => {});
  process.exit(1);
}

/** Creates a folder for a backend without one. It is deleted when the backend ends. */
function makeTemporaryFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), "lumaro-backend-"));
  process.once("exit", () => rmSync(folder, { recursive: true, force: true }));
  return folder;
}
