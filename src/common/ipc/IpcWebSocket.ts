import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { CorvaneStatus } from "#core/errors/CorvaneStatus.ts";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import type { IpcListener, IpcSocket } from "./IpcSocket.ts";

export const IpcWebSocketMessageType = {
  /** A one-way message of the page. */
  Send: 0,
  /** A one-way message of the backend. */
  Push: 1,
  /** A call that waits for a `Response`. */
  Invoke: 2,
  Response: 3,
} as const;
export type IpcWebSocketMessageType = (typeof IpcWebSocketMessageType)[keyof typeof IpcWebSocketMessageType];

export interface IpcWebSocketMessage {
  readonly type: IpcWebSocketMessageType;
  readonly channel: string;
  /** The method that an `Invoke` calls. */
  readonly method?: string;
  /** The arguments; of a `Response` the answer. */
  readonly data?: unknown;
  /** Number of an `Invoke`, from 1. */
  readonly request?: number;
  /** The number of the `request` that a `Response` belongs to. */
  readonly response?: number;
  /** -1 until the transport numbers the message. */
  sequence: number;
}

export type IpcWebSocketReceiver = (event: object, message: IpcWebSocketMessage) => void;

/** What carries the messages: `IpcWebSocketTransport`, or anything else that reaches the other end. */
export interface IpcWebSocketCarrier {
  readonly isClosed: boolean;
  /** Throws when the message can't travel; nothing is sent then. */
  send(message: IpcWebSocketMessage): void;
}

/** What both ends of web-socket IPC share: listeners by channel, over the one transport of the process. */
export abstract class IpcWebSocket implements IpcSocket {
  /** Set when a connection is made. The backend has no socket before its first page. */
  static transport: IpcWebSocketCarrier = {
    isClosed: true,
    send: ({ channel }) => {
      throw new CorvaneError(CorvaneStatus.ERROR, `Nobody is connected yet (${channel})`);
    },
  };
  /** Called for every incoming message, in the order they were added. */
  static readonly receivers = new Set<IpcWebSocketReceiver>();
  /** Raised by a transport that has lost its other end. */
  static readonly onTransportClosed = new QoEvent<(transport: IpcWebSocketCarrier) => void>();

  readonly onClosed = new QoEvent();
  private readonly listeners = new Map<string, Set<IpcListener>>();

  constructor() {
    IpcWebSocket.receivers.add((event, message) => this.broadcast(event, message));
    IpcWebSocket.onTransportClosed.addListener((transport) => {
      if (transport === IpcWebSocket.transport) this.onClosed.raiseEvent();
    });
  }

  abstract send(channel: string, ...args: unknown[]): void;

  addListener(channel: string, listener: IpcListener): () => void {
    const listeners = this.listeners.get(channel) ?? new Set();
    this.listeners.set(channel, listeners.add(listener));
    return () => {
      listeners.delete(listener);
    };
  }

  removeListener(channel: string, listener: IpcListener): void {
    this.listeners.get(channel)?.delete(listener);
  }

  private broadcast(event: object, message: IpcWebSocketMessage): void {
    if (message.type !== IpcWebSocketMessageType.Send && message.type !== IpcWebSocketMessageType.Push) return;
    const args = Array.isArray(message.data) ? message.data : [];
    for (const listener of this.listeners.get(message.channel) ?? []) {
      try {
        listener(event, ...args);
      } catch (error) {
        UnexpectedErrors.handle(error);
      }
    }
  }
}
