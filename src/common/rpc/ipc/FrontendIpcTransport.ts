import { DesktopIpcTransport } from "./DesktopIpcTransport.ts";
import { RpcPushChannel, type RpcPushTransport } from "./RpcPushChannel.ts";
import { packCall, type RpcPushMessage, type RpcSessionMessage, type RpcSessionResponse } from "./RpcSessionMessage.ts";

/** The page's end of RPC over IPC. */
export class FrontendIpcTransport extends DesktopIpcTransport {
  /** The message that has arrived and is about to be handed on. */
  private completed: RpcSessionResponse | RpcPushMessage | undefined;
  private push: DesktopPushTransport | undefined;

  /** Throws when the call can't travel. */
  send(call: RpcSessionMessage): void {
    this.post(...packCall(call));
  }

  /** Brings pushed messages to the subscribers of `RpcPushChannel`. */
  setupPush(): void {
    this.push = new DesktopPushTransport();
    RpcPushChannel.setup(this.push);
  }

  /** Hands a message that has arrived to whom it is for; a message without a receiver is dropped. */
  handleComplete(id: string): void {
    const message = this.completed;
    this.completed = undefined;
    if (message?.id !== id || this.push?.consume(message) || "push" in message) return;
    this.protocol.requests.get(id)?.notifyResponse(message);
  }

  protected receive([message]: readonly unknown[]): void {
    this.completed = message as RpcSessionResponse | RpcPushMessage;
    this.handleComplete(this.completed.id);
  }

  protected override handleClosed(): void {
    for (const request of [...this.protocol.requests.values()]) request.notifyClosed();
  }
}

class DesktopPushTransport implements RpcPushTransport {
  onMessage: RpcPushTransport["onMessage"] = () => {};

  /** Takes a push message, and tells whether it was one. */
  consume(message: RpcSessionResponse | RpcPushMessage): boolean {
    if (!("push" in message)) return false;
    this.onMessage(message.push, message.content);
    return true;
  }
}
