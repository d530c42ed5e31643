import { createCaller } from "#common/host/createCaller.ts";
import type { IpcAppFunctions } from "#common/ipc/IpcAppFunctions.ts";
import type { IpcInvokeHandler, IpcListener, IpcSocketFrontend } from "#common/ipc/IpcSocket.ts";
import { ipcAnswerChannel, ipcAppStrings } from "#common/ipc/ipcChannels.ts";
import { serializeIpcError } from "#common/ipc/ipcErrors.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { CorvaneStatus } from "#core/errors/CorvaneStatus.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import { Logger } from "#core/logging/Logger.ts";
import { FrontendLoggerCategory } from "./FrontendLoggerCategory.ts";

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

  /** Listens to what the backend sends on a channel. Returns a function that removes it. */
  addListener(channel: string, listener: IpcListener): () => void {
    return expectSocket().addListener(channel, listener);
  },

  /**
   * Handles what the backend invokes on a channel. The handler returns an `IpcAnswer`, as `createIpcDispatcher` does.
   * Every handler of the channel runs; the backend uses the first result. Returns a function that removes it.
   */
  handle(channel: string, handler: IpcInvokeHandler): () => void {
    const ipc = expectSocket();
    const answer = async (event: object, request: unknown, methodName: unknown, args: unknown[]) => {
      try {
        ipc.send(ipcAnswerChannel, request, await handler(event, String(methodName), ...args));
      } catch (error) {
        ipc.send(ipcAnswerChannel, request, serializeIpcError(error, true));
      }
    };
    return ipc.addListener(channel, (event, request, methodName, ...args) => {
      // Fails only when the backend is gone, and with it whoever waits.
      answer(event, request, methodName, args).catch((error: unknown) =>
        Logger.logWarning(FrontendLoggerCategory.Package, "An answer could not be sent", {
          channel,
          methodName,
          error,
        }),
      );
    });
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
