/*
 * Binds an IPC socket to an RPC protocol. The constructor subscribes to one channel, `post` sends
 * on the same channel, and arriving values go to the subclass's `receive`.
 */
import type { IpcSocket } from "#common/ipc/IpcSocket.ts";
import { daxelChannel, rpcOverIpcStrings } from "#common/ipc/ipcChannels.ts";
import type { SessionProtocol } from "./SessionProtocol.ts";

/** Carries RPC calls and their answers over an IPC socket. One exists in a process. */
export abstract class DesktopIpcTransport {
  readonly protocol: SessionProtocol;
  private readonly socket: IpcSocket;
  private readonly channel = daxelChannel(rpcOverIpcStrings.channelName);
  private readonly removers: (() => void)[];

  constructor(protocol: SessionProtocol, socket: IpcSocket) {
    this.protocol = protocol;
    this.socket = socket;
    this.removers = [socket.addListener(this.channel, (_event, ...values) => this.receive(values))];
    // A socket may lack `onClosed`; then `dispose` alone leads to `handleClosed`.
    const removeClosed = socket.onClosed?.addListener(() => this.handleClosed());
    if (removeClosed) this.removers.push(removeClosed);
  }

  dispose(): void {
    for (const remove of this.removers) remove();
    // This can follow an earlier call made when the socket closed, so overrides must bear being
    // run twice.
    this.handleClosed();
  }

  /** Throws when the values can't travel. */
  protected post(...values: unknown[]): void {
    this.socket.send(this.channel, ...values);
  }

  protected abstract receive(values: readonly unknown[]): void;

  protected handleClosed(): void {}
}
