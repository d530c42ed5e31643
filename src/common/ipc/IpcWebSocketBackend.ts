/*
 * Answers calls that arrive over the web socket and pushes messages the other way. The constructor
 * joins the receivers shared through `IpcWebSocket`; an Invoke message goes through `answer` to
 * its channel's handler, and the result or the serialized error returns under the number of the
 * request.
 */
import { CommonLoggerCategory } from "#common/CommonLoggerCategory.ts";
import { Logger } from "#core/logging/Logger.ts";
import type { IpcInvokeHandler, IpcSocketBackend } from "./IpcSocket.ts";
import {
  IpcWebSocket,
  type IpcWebSocketCarrier,
  type IpcWebSocketMessage,
  IpcWebSocketMessageType,
} from "./IpcWebSocket.ts";
import { serializeIpcError } from "./ipcErrors.ts";

/** The backend's end of web-socket IPC. */
export class IpcWebSocketBackend extends IpcWebSocket implements IpcSocketBackend {
  private readonly handlers = new Map<string, IpcInvokeHandler>();

  constructor() {
    super();
    IpcWebSocket.receivers.add((event, message) => {
      if (message.type === IpcWebSocketMessageType.Invoke) void this.answer(event, message);
    });
  }

  send(channel: string, ...args: unknown[]): void {
    IpcWebSocket.transport.send({ type: IpcWebSocketMessageType.Push, channel, data: args, sequence: -1 });
  }

  handle(channel: string, handler: IpcInvokeHandler): () => void {
    this.handlers.set(channel, handler);
    return () => {
      // A later handler on the channel stays: after f and then g, the function returned for f
      // removes nothing.
      if (this.handlers.get(channel) === handler) this.handlers.delete(channel);
    };
  }

  /** Never fails. The page may have reconnected meanwhile: the answer belongs to the connection that asked. */
  private async answer(event: object, message: IpcWebSocketMessage): Promise<void> {
    // Read before the await, since `IpcWebSocket.transport` may be another one when the handler is
    // done.
    const transport = IpcWebSocket.transport;
    try {
      // Awaiting inside the `try` brings a handler's throw, its rejection and a result that fails
      // to send to the same `catch`.
      respond(transport, message, await this.call(event, message));
    } catch (error) {
      try {
        respond(transport, message, serializeIpcError(error, false));
      } catch (sendError) {
        const { channel, method } = message;
        Logger.logWarning(CommonLoggerCategory.Ipc, "An answer could not be sent", {
          channel,
          method,
          error: sendError,
        });
      }
    }
  }

  private call(event: object, { channel, method = "", data }: IpcWebSocketMessage): unknown {
    const handler = this.handlers.get(channel);
    if (!handler) throw new Error(`Nobody handles calls on channel: ${channel}`);
    return handler(event, method, ...(Array.isArray(data) ? data : []));
  }
}

function respond(transport: IpcWebSocketCarrier, { channel, request }: IpcWebSocketMessage, answer: unknown): void {
  // `IpcWebSocketTransport` overwrites the -1 with its own count.
  transport.send({ type: IpcWebSocketMessageType.Response, channel, response: request, data: answer, sequence: -1 });
}
