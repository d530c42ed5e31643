import { createCaller } from "#common/host/createCaller.ts";
import type { FrontendToRootMethods } from "#common/host/FrontendToRootMethods.ts";
import { getHostBridge } from "#common/host/HostBridge.ts";
import { HostRpcInterface } from "#common/host/HostRpcInterface.ts";
import { backendSocketPath } from "#common/host/hostChannels.ts";
import { IpcWebSocketFrontend } from "#common/ipc/IpcWebSocketFrontend.ts";
import { IpcWebSocketTransport } from "#common/ipc/IpcWebSocketTransport.ts";
import { initializeRpcOverIpc } from "#common/rpc/ipc/initializeIpc.ts";

IpcWebSocketTransport.connect(new WebSocket(`ws://${location.host}${backendSocketPath}`));
initializeRpcOverIpc(new IpcWebSocketFrontend(), [HostRpcInterface]);
const root = createCaller<FrontendToRootMethods>(getHostBridge()._rootProcess.invoke);
const [host, backend] = await Promise.all([root.getHostStatus(), HostRpcInterface.getClient().getBackendStatus()]);
const element = document.createElement("pre");
element.textContent = JSON.stringify({ ...host, ...backend }, undefined, 2);
document.getElementById("root")?.append(element);
