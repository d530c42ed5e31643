import type { Socket } from "node:net";
import { createMessageLink, type MessageLinkEnd } from "#common/ipc/MessageLink.ts";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";

/** Makes an end of a link whose messages go through a socket, a line each. Calls fail once the socket is closed. */
export function createSocketLink(socket: Socket): MessageLinkEnd {
  const link = createMessageLink((text) => {
    if (!socket.writable) throw new Error("The other process has ended");
    socket.write(`${text}\n`);
  }, UnexpectedErrors.handle);
  let begun: string[] = [];
  socket.setEncoding("utf8").on("data", (text: string) => {
    const lines = text.split("\n");
    const last = lines.pop() ?? "";
    for (const line of lines) {
      link.receive(begun.join("") + line);
      begun = [];
    }
    begun.push(last);
  });
  // "close" follows.
  socket.on("error", () => {});
  socket.once("close", () => link.disconnect("The other process has ended"));
  return link;
}
