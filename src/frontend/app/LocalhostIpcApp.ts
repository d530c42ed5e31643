import { IpcSession } from "#common/ipc/IpcSession.ts";
import { IpcWebSocketFrontend } from "#common/ipc/IpcWebSocketFrontend.ts";
import { IpcWebSocketTransport } from "#common/ipc/IpcWebSocketTransport.ts";
import { IpcApp } from "#frontend/services/IpcApp.ts";
import { WorkerSocket } from "#frontend/services/WorkerSocket.ts";
import { VarnixApp } from "./VarnixApp.ts";

export interface LocalhostIpcAppOptions {
  readonly localhostIpcApp?: {
    /** Where the backend listens; the port below on this machine unless given. */
    readonly socketUrl?: URL;
    /** 3002 unless given. */
    readonly socketPort?: number;
  };
}

let frontend: IpcWebSocketFrontend | undefined;

/** For pages outside of the desktop application, whose backend runs on the same machine or serves the page. */
export const LocalhostIpcApp = {
  /** Connects to the backend, once for all calls. `VarnixApp.shutdown` ends the session. */
  async startup({ localhostIpcApp = {} }: LocalhostIpcAppOptions = {}): Promise<void> {
    const { socketUrl, socketPort = 3002 } = localhostIpcApp;
    if (!frontend) {
      IpcWebSocketTransport.connect(new WorkerSocket(socketUrl ?? `ws://localhost:${socketPort}/`));
      frontend = new IpcWebSocketFrontend();
    }
    IpcApp.startup(frontend);
    if (IpcSession.active) return;
    IpcSession.start(frontend);
    VarnixApp.onBeforeShutdown.addOnce(() => IpcSession.stop());
  },

  /** Returns the address of the socket of a server whose pages lie at `base`. */
  buildUrlForSocket(base: URL, path = "ipc"): URL {
    const url = new URL(base);
    // Pages that came encrypted may only open encrypted sockets.
    url.protocol = base.protocol === "https:" ? "wss:" : "ws:";
    url.pathname = [...base.pathname.split("/"), path].filter((segment) => segment !== "").join("/");
    return url;
  },
};
