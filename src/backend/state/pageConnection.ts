import { CommonLoggerCategory } from "#common/CommonLoggerCategory.ts";
import type { IpcInvokeHandler, IpcSocketBackend } from "#common/ipc/IpcSocket.ts";
import { getTxnsIpcChannel, ipcAnswerChannel } from "#common/ipc/ipcChannels.ts";
import { type IpcAnswer, rebuildIpcError } from "#common/ipc/ipcErrors.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { CorvaneStatus } from "#core/errors/CorvaneStatus.ts";
import { Logger } from "#core/logging/Logger.ts";

interface PendingInvocation {
  readonly resolve: (result: unknown) => void;
  readonly reject: (error: Error) => void;
}

class PageConnection {
  /** Keeps the stacks of errors from the page. */
  noStack = false;
  private socket: IpcSocketBackend | undefined;
  private readonly pending = new Map<number, PendingInvocation>();
  private lastRequest = 0;
  private removeListeners: (() => unknown)[] = [];

  /** Whether there is a page to talk to. */
  get isValid(): boolean {
    return this.socket !== undefined;
  }

  open(socket: IpcSocketBackend): void {
    this.socket = socket;
    const receive = (_event: object, request: unknown, answer: unknown) =>
      this.receiveAnswer(Number(request), answer as IpcAnswer);
    this.removeListeners = [socket.addListener(ipcAnswerChannel, receive)];
    const rejectAll = () => this.rejectPending("The connection to the page closed before the answer came");
    if (socket.onClosed) this.removeListeners.push(socket.onClosed.addListener(rejectAll));
  }

  close(): void {
    for (const remove of this.removeListeners) remove();
    this.removeListeners = [];
    this.socket = undefined;
    this.rejectPending("The host has shut down before the answer came");
  }

  /** Handles the page's calls on a channel, in place of an earlier listener. Returns a function that removes it. */
  handle(channel: string, listener: IpcInvokeHandler): () => void {
    return this.requireSocket().handle(channel, listener);
  }

  /** Sends the page's listeners of a channel one message. */
  send(channel: string, ...data: unknown[]): void {
    this.requireSocket().send(channel, ...data);
  }

  /** Calls a method of the page's handler of a channel: its listeners get a number, the method name and the arguments. */
  invoke(channel: string, methodName: string, ...args: unknown[]): Promise<unknown> {
    return new Promise((resolve, reject) => {
      const request = ++this.lastRequest;
      this.send(channel, request, methodName, ...args);
      this.pending.set(request, { resolve, reject });
    });
  }

  /** Tells the page of a change in a model that it has open. */
  notifyTxns(varnix: { readonly key: string }, methodName: string, ...args: unknown[]): void {
    this.notify(getTxnsIpcChannel(varnix.key), methodName, ...args);
  }

  /** Tells the page of a change, if there is a page: one that comes later asks for the state as it is then. */
  notify(channel: string, ...message: unknown[]): void {
    if (!this.isValid) return;
    try {
      this.send(channel, ...message);
    } catch (error) {
      Logger.logWarning(CommonLoggerCategory.Ipc, "The page was not told of a change", { channel, message, error });
    }
  }

  private requireSocket(): IpcSocketBackend {
    if (!this.socket) throw new VarnixError(CorvaneStatus.ERROR, "This host has no connection to a page");
    return this.socket;
  }

  private receiveAnswer(request: number, answer: IpcAnswer): void {
    const invocation = this.pending.get(request);
    this.pending.delete(request);
    if ("error" in answer) invocation?.reject(rebuildIpcError(answer.error));
    else invocation?.resolve(answer.result);
  }

  private rejectPending(message: string): void {
    const invocations = [...this.pending.values()];
    this.pending.clear();
    for (const { reject } of invocations) reject(new VarnixError(CorvaneStatus.ERROR, message));
  }
}

/** The host's end of the connection to the page. `IpcHost` is this very object with the operations that start and end it. */
export const pageConnection = new PageConnection();
