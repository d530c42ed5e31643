/*
 * Sorts what the parent sends: text for the link goes to its handlers, and an upgrade that comes
 * with a socket gets its web socket handshake here.
 */
import { IncomingMessage } from "node:http";
import type { Socket } from "node:net";
import { WebSocketServer } from "ws";
import { createMessageLink } from "#common/ipc/MessageLink.ts";
import type { DetachedSocket } from "#shell/PageServer.ts";
import { blockFor } from "./blockFor.ts";

/** A utility process that handles calls of "echo" and sends back what a page's web socket says. */
const link = createMessageLink((text) => process.send?.({ link: text }), console.error);
const sockets = new WebSocketServer({ noServer: true });
link.handle("echo", (value) => value);
link.handle("exit", () => process.exit(3));

process.on("message", (message: { link?: string; upgrade?: DetachedSocket["upgrade"] }, socket?: Socket) => {
  if (message.link !== undefined) link.receive(message.link);
  if (!message.upgrade || !socket) return;
  const { url, headers, head } = message.upgrade;
  // The parent has already read the request from the socket, so it is rebuilt from the parts sent
  // along.
  const request = Object.assign(new IncomingMessage(socket), { method: "GET", url, headers });
  sockets.handleUpgrade(request, socket, Buffer.from(head), (webSocket) => {
    webSocket.on("message", (text) => webSocket.send(`echo of ${text}`));
    // Blocks right after the handshake, so what the page sends meanwhile has to wait unread.
    if (url.endsWith("?busy")) blockFor(300);
  });
});
