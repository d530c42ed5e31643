import { createCaller } from "#common/host/createCaller.ts";
import type { IpcAppFunctions } from "#common/ipc/IpcAppFunctions.ts";
import type { IpcListener, IpcSocketFrontend } from "#common/ipc/IpcSocket.ts";
import { ipcAppStrings } from "#common/ipc/ipcChannels.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { CorvaneStatus } from "#core/errors/CorvaneStatus.ts";
import { QoEvent } from "#core/events/QoEvent.ts";

let socket: IpcSocketFrontend | undefined;
let stopListening: (() => void) | undefined;

/** The page's messages to and from its backend. `startup` gives it the connection that carries them. */
export const IpcApp = {
  /** Raised when the backend is gone. */
  onDisconnected: new QoEvent(),

  /** Whether there is a connection. */
  get isValid(): boolean {
    return socket !== undefined;
  },

  startup(ipc: IpcSocketFrontend): void {
    if (ipc === socket) return;
    stopListening?.();
    socket = ipc;
    stopListening = ipc.onClosed?.addListener(() => IpcApp.onDisconnected.raiseEvent());
  },

  /** Listens to what the backend sends on a channel. Returns the remover. */
  addListener(channel: string, listener: IpcListener): () => void {
    return expectSocket().addListener(channel, listener);
  },

  /** Calls a method of the backend's handler of a channel. */
  invoke(channel: string, methodName: string, ...args: unknown[]): Promise<unknown> {
    return expectSocket().invoke(channel, methodName, ...args);
  },

  /** An object whose methods are those of the backend's handler of this channel. */
  makeIpcProxy<Methods extends object>(channel: string): Methods {
    return createCaller<Methods>((methodName, ...args) => expectSocket().invoke(channel, methodName, ...args));
  },

  /** The backend's application interface: opens models, pulls and pushes changes. */
  appFunctionIpc: createCaller<IpcAppFunctions>((methodName, ...args) =>
    expectSocket().invoke(ipcAppStrings.functionChannel, methodName, ...args),
  ),
};

function expectSocket(): IpcSocketFrontend {
  if (socket) return socket;
  throw new VarnixError(CorvaneStatus.ERROR, "The page has no connection to a backend: call IpcApp.startup first");
}
