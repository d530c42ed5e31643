import type { SocketCommand, SocketEvent } from "./WorkerSocket.ts";

// Holds the web socket of a `WorkerSocket`, whose address is the worker's name.

/** What the page has sent before the connection was open. */
let unsent: (string | Uint8Array<ArrayBuffer>)[] = [];
/** What the page hasn't been told yet. */
let events: SocketEvent[] = [];
let isPageReady = true;

function tell(event: SocketEvent): void {
  events.push(event);
  tellAll();
}

function tellAll(): void {
  if (!isPageReady || events.length === 0) return;
  isPageReady = false;
  const transfer = events.flatMap((event) =>
    typeof event === "object" && typeof event.data !== "string" ? [event.data] : [],
  );
  postMessage(events, { transfer });
  events = [];
}

const socket = new WebSocket(self.name);
socket.binaryType = "arraybuffer";
socket.onopen = () => {
  for (const content of unsent) socket.send(content);
  unsent = [];
  tell("open");
};
socket.onclose = () => tell("close");
socket.onmessage = ({ data }: MessageEvent<string | ArrayBuffer>) => tell({ data });

globalThis.onmessage = ({ data: command }: MessageEvent<SocketCommand>) => {
  if (command === "next") {
    isPageReady = true;
    tellAll();
  } else if (command === "close") socket.close();
  else if (socket.readyState === WebSocket.CONNECTING) unsent.push(command.content as Uint8Array<ArrayBuffer>);
  else socket.send(command.content as Uint8Array<ArrayBuffer>);
};
