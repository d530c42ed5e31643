import type { IpcSocketBackend, IpcSocketFrontend } from "#common/ipc/IpcSocket.ts";
import { RpcConfiguration } from "#common/rpc/RpcConfiguration.ts";
import { RpcProtocol } from "#common/rpc/RpcProtocol.ts";
import type { FrontendIpcTransport } from "./FrontendIpcTransport.ts";
import { SessionRequest } from "./SessionRequest.ts";

/** RPC over IPC: values travel as objects, and the IPC socket writes them, once. */
export class SessionProtocol extends RpcProtocol {
  readonly requestType = SessionRequest;
  override supportsStatusCategory = true;
  override carriesObjects = true;
  /** This process's end of the connection. */
  socket: IpcSocketFrontend | IpcSocketBackend | undefined;
  /** Sends the requests of a page. */
  transport: FrontendIpcTransport | undefined;
  /** The requests in flight, by id. */
  readonly requests = new Map<string, SessionRequest>();

  /** The protocol that serves this process's IPC calls. */
  static get instance(): SessionProtocol {
    return RpcConfiguration.obtain(SessionConfiguration).protocol;
  }
}

export class SessionConfiguration extends RpcConfiguration {
  readonly protocol = new SessionProtocol(this);
}
