import { IncomingMessage } from "node:http";
import type { Socket } from "node:net";
import { WebSocketServer } from "ws";
import { IpcWebSocketTransport } from "#common/ipc/IpcWebSocketTransport.ts";
import { onBackendShutdown } from "./shutdown.ts";

/** A page's web socket as the root hands it on: checked, but not answered yet. */
interface Upgrade {
  readonly url: string;
  readonly headers: IncomingMessage["headers"];
  readonly head: Uint8Array;
}

/** Makes this process use the page's web socket. That of a reloaded page replaces the one before. */
export function adoptPageSockets(): void {
  const server = new WebSocketServer({ noServer: true });
  process.on("message", ({ upgrade }: { readonly upgrade?: Upgrade }, socket?: unknown) => {
    if (!upgrade || !socket) return;
    const { url, headers, head } = upgrade;
    const stream = socket as Socket;
    const request = Object.assign(new IncomingMessage(stream), { method: "GET", url, headers });
    server.handleUpgrade(request, stream, Buffer.from(head), (webSocket) => {
      IpcWebSocketTransport.connect(webSocket);
    });
  });
  onBackendShutdown(() => {
    for (const webSocket of server.clients) webSocket.terminate();
  });
}
