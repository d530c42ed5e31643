import { createIpcDispatcher } from "#common/ipc/createIpcDispatcher.ts";
import { IpcApp } from "./IpcApp.ts";

/**
 * Base of the interfaces that the page offers its backend, which calls them with `IpcHost.invoke`. It can call every
 * method of the subclass by name, whatever its visibility.
 */
export abstract class IpcHandler {
  abstract readonly channelName: string;

  /**
   * Handles calls on the handler's channel, in addition to the handlers that are there already. Returns a function that
   * removes it.
   */
  static register(this: new () => IpcHandler): () => void {
    const handler = new this();
    const { channelName } = handler;
    const dispatch = createIpcDispatcher(handler, channelName, true);
    return IpcApp.handle(channelName, (_event, methodName, ...args) => dispatch(methodName, ...args));
  }
}
