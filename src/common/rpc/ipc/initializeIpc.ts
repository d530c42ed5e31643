import type { IpcSocketBackend, IpcSocketFrontend } from "#common/ipc/IpcSocket.ts";
import type { RpcInterfaceDefinition } from "#common/rpc/RpcInterface.ts";
import { RpcManager } from "#common/rpc/RpcManager.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { CorvaneStatus } from "#core/errors/CorvaneStatus.ts";
import { BackendIpcTransport } from "./BackendIpcTransport.ts";
import { FrontendIpcTransport } from "./FrontendIpcTransport.ts";
import { SessionConfiguration, type SessionProtocol } from "./SessionProtocol.ts";

let current: FrontendIpcTransport | BackendIpcTransport | undefined;

/** Makes RPC calls to these interfaces run over an IPC socket. The page and the backend both do this. */
export function initializeRpcOverIpc(
  socket: IpcSocketFrontend | IpcSocketBackend,
  interfaces: readonly RpcInterfaceDefinition[],
): FrontendIpcTransport | BackendIpcTransport {
  const { protocol } = RpcManager.initialize(SessionConfiguration, interfaces);
  protocol.socket = socket;
  return initializeIpc(protocol);
}

/** The transport of this process. One that was made for another protocol is dropped. */
export function initializeIpc(protocol: SessionProtocol): FrontendIpcTransport | BackendIpcTransport {
  if (current?.protocol === protocol) return current;
  current?.dispose();
  const { socket } = protocol;
  if (!socket) throw new VarnixError(CorvaneStatus.ERROR, "RPC over IPC needs a socket first");
  if ("invoke" in socket) {
    const transport = new FrontendIpcTransport(protocol, socket);
    transport.setupPush();
    protocol.transport = transport;
    current = transport;
  } else {
    current = new BackendIpcTransport(protocol, socket);
  }
  return current;
}
