import { VarnixError } from "#common/VarnixError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { IpcApp } from "./IpcApp.ts";

/** Handles what the backend sends to the page on a channel: each message calls the method that it names. */
export abstract class NotificationHandler {
  abstract readonly channelName: string;

  /** Begins to listen. Returns a function that removes it. */
  static register(this: new () => NotificationHandler): () => void {
    const handler = new this();
    const { channelName } = handler;
    return IpcApp.addListener(channelName, (_event, methodName, ...args) => {
      const name = String(methodName);
      const method = name in Object.prototype ? undefined : (handler as unknown as Record<string, unknown>)[name];
      if (typeof method !== "function")
        throw new VarnixError(
          VarnixStatus.FunctionNotFound,
          `Method "${handler.constructor.name}.${name}" not found on NotificationHandler registered for channel: ${channelName}`,
        );
      method.apply(handler, args);
    });
  }
}
