import type { VarnixHostConfiguration } from "#backend/state/hostState.ts";
import { pageConnection } from "#backend/state/pageConnection.ts";
import type { IpcSocketBackend } from "#common/ipc/IpcSocket.ts";
import { IpcAppHandler } from "./IpcAppHandler.ts";
import { VarnixHost } from "./VarnixHost.ts";

export interface IpcHostOpts {
  readonly ipcHost?: {
    /** The connection to the page; a process without a page has none. */
    readonly socket?: IpcSocketBackend;
    /** `noStack` keeps the stacks of errors from the page. */
    readonly exceptions?: { readonly noStack?: boolean };
  };
  readonly varnixHost?: VarnixHostConfiguration;
}

/** The backend's library with its connection to the page. */
export const IpcHost = Object.assign(pageConnection, {
  async startup({ ipcHost: { socket, exceptions } = {}, varnixHost }: IpcHostOpts = {}): Promise<void> {
    pageConnection.noStack = exceptions?.noStack === true;
    if (socket) {
      pageConnection.open(socket);
      IpcAppHandler.register();
    }
    await VarnixHost.startup(varnixHost);
  },

  /** Stops waiting for the page. */
  async shutdown(): Promise<void> {
    pageConnection.close();
    await VarnixHost.shutdown();
  },
});
