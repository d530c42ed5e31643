/*
 * Sends one-way messages and calls, and matches answers to calls by number. `invoke` files a
 * pending entry under a new number, `dispatch` resolves it when a Response names that number, and
 * the closing of a transport rejects what was sent over it.
 */
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { CorvaneStatus } from "#core/errors/CorvaneStatus.ts";
import type { IpcSocketFrontend } from "./IpcSocket.ts";
import {
  IpcWebSocket,
  type IpcWebSocketCarrier,
  type IpcWebSocketMessage,
  IpcWebSocketMessageType,
} from "./IpcWebSocket.ts";

interface PendingInvocation {
  readonly description: string;
  readonly transport: IpcWebSocketCarrier;
  readonly resolve: (answer: unknown) => void;
  readonly reject: (error: Error) => void;
}

/** The page's end of web-socket IPC. */
export class IpcWebSocketFrontend extends IpcWebSocket implements IpcSocketFrontend {
  private lastRequest = 0;
  private readonly pending = new Map<number, PendingInvocation>();

  constructor() {
    super();
    IpcWebSocket.receivers.add((_event, message) => this.dispatch(message));
    IpcWebSocket.onTransportClosed.addListener((transport) => this.rejectPending(transport));
  }

  send(channel: string, ...args: unknown[]): void {
    IpcWebSocket.transport.send({ type: IpcWebSocketMessageType.Send, channel, data: args, sequence: -1 });
  }

  invoke(channel: string, methodName: string, ...args: unknown[]): Promise<unknown> {
    // The first number is 1, because `dispatch` takes a `response` of 0 for none.
    const request = ++this.lastRequest;
    const transport = IpcWebSocket.transport;
    return new Promise((resolve, reject) => {
      this.pending.set(request, { description: `${channel}: ${methodName}`, transport, resolve, reject });
      try {
        const type = IpcWebSocketMessageType.Invoke;
        transport.send({ type, channel, method: methodName, data: args, request, sequence: -1 });
      } catch (error) {
        // A closed connection or too large a message makes `send` throw. No answer will come then,
        // so the entry must not stay behind.
        this.pending.delete(request);
        reject(error);
      }
    });
  }

  private dispatch(message: IpcWebSocketMessage): void {
    if (message.type !== IpcWebSocketMessageType.Response || !message.response) return;
    const invocation = this.pending.get(message.response);
    this.pending.delete(message.response);
    // A serialized error comes as `data` too and resolves the promise like a result. A second
    // answer to the same request finds no entry and is dropped.
    invocation?.resolve(message.data);
  }

  private rejectPending(transport: IpcWebSocketCarrier): void {
    for (const [request, invocation] of this.pending) {
      // Calls sent over another transport can still be answered and keep waiting.
      if (invocation.transport !== transport) continue;
      this.pending.delete(request);
      const message = `The connection closed before the answer came (${invocation.description})`;
      invocation.reject(new CorvaneError(CorvaneStatus.ERROR, message));
    }
  }
}
