import type { QoEvent } from "#core/events/QoEvent.ts";

/** Called with the event and the arguments that were sent. */
export type IpcListener = (event: object, ...args: unknown[]) => void;

/** Handles a call of the other end. What it throws reaches the caller. */
export type IpcInvokeHandler = (event: object, methodName: string, ...args: unknown[]) => unknown;

/** One end of the connection between a page and the backend. Channels keep its users apart. */
export interface IpcSocket {
  /** Sends a one-way message. Throws when the arguments can't travel or the connection is closed. */
  send(channel: string, ...args: unknown[]): void;
  /** Returns a function that removes it. */
  addListener(channel: string, listener: IpcListener): () => void;
  removeListener(channel: string, listener: IpcListener): void;
  /** Raised when the other end is gone; sockets without it never close. */
  readonly onClosed?: QoEvent;
}

/** The page's end. */
export interface IpcSocketFrontend extends IpcSocket {
  /**
   * Calls a method of the backend's handler of the channel. Resolves with what `createIpcDispatcher` returns there,
   * and rejects when the connection closes before that.
   */
  invoke(channel: string, methodName: string, ...args: unknown[]): Promise<unknown>;
}

/** The backend's end. */
export interface IpcSocketBackend extends IpcSocket {
  /** Handles the page's calls on the channel, in place of an earlier handler. Returns a function that removes it. */
  handle(channel: string, handler: IpcInvokeHandler): () => void;
}
