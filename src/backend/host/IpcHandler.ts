import { pageConnection } from "#backend/state/pageConnection.ts";
import { createIpcDispatcher } from "#common/ipc/createIpcDispatcher.ts";

/**
 * Base of the interfaces that the backend offers the page over IPC. The page can call every method of the subclass by
 * name, whatever its visibility: what isn't for the page stands outside the class.
 */
export abstract class IpcHandler {
  abstract readonly channelName: string;

  /** Serves the page's calls on the handler's channel, in place of an earlier handler. Returns a function that removes it. */
  static register(this: new () => IpcHandler): () => void {
    const handler = new this();
    const { channelName } = handler;
    const dispatch = createIpcDispatcher(handler, channelName, () => !pageConnection.noStack);
    return pageConnection.handle(channelName, (_event, methodName, ...args) => dispatch(methodName, ...args));
  }
}
