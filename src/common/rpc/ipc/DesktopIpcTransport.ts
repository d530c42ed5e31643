import type { IpcSocket } from "#common/ipc/IpcSocket.ts";
import { daxelChannel, rpcOverIpcStrings } from "#common/ipc/ipcChannels.ts";
import type { SessionProtocol } from "./SessionProtocol.ts";

/** Carries RPC calls and their answers over an IPC socket. One exists in a process. */
export abstract class DesktopIpcTransport<Outgoing extends object = object, Incoming = unknown> {
  readonly protocol: SessionProtocol;
  private readonly socket: IpcSocket;
  private readonly channel = daxelChannel(rpcOverIpcStrings.channelName);
  private readonly removers: (() => void)[];

  constructor(protocol: SessionProtocol, socket: IpcSocket) {
    this.protocol = protocol;
    this.socket = socket;
    this.removers = [socket.addListener(this.channel, (_event, message) => this.receive(message as Incoming))];
    const removeClosed = socket.onClosed?.addListener(() => this.handleClosed());
    if (removeClosed) this.removers.push(removeClosed);
  }

  /** Throws when the message can't travel. */
  send(message: Outgoing): void {
    this.socket.send(this.channel, message);
  }

  dispose(): void {
    for (const remove of this.removers) remove();
    this.handleClosed();
  }

  protected abstract receive(message: Incoming): void;

  protected handleClosed(): void {}
}
