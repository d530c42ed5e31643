import { HostRpcInterface } from "#common/host/HostRpcInterface.ts";
import { backendSocketPath } from "#common/host/hostChannels.ts";
import { IpcWebSocketFrontend } from "#common/ipc/IpcWebSocketFrontend.ts";
import { IpcWebSocketTransport } from "#common/ipc/IpcWebSocketTransport.ts";
import { PresentationRpcInterface } from "#common/presentation/PresentationRpcInterface.ts";
import { initializeRpcOverIpc } from "#common/rpc/ipc/initializeIpc.ts";
import { VarnixReadRpcInterface } from "#common/rpc/model/VarnixReadRpcInterface.ts";
import { VarnixTileRpcInterface } from "#common/rpc/model/VarnixTileRpcInterface.ts";
import { IpcApp } from "#frontend/services/IpcApp.ts";
import { WorkerSocket } from "#frontend/services/WorkerSocket.ts";

IpcWebSocketTransport.connect(new WorkerSocket(`ws://${location.host}${backendSocketPath}`));

/** The page's connection to its backend. It carries IPC and RPC, and lasts as long as both processes. */
export const backendSocket = new IpcWebSocketFrontend();

initializeRpcOverIpc(backendSocket, [
  HostRpcInterface,
  VarnixReadRpcInterface,
  VarnixTileRpcInterface,
  PresentationRpcInterface,
]);
IpcApp.startup(backendSocket);
