import type { SocketCommand, SocketEvent } from "./WorkerSocket.ts";

// Holds the web socket of a `WorkerSocket`.

let socket: WebSocket | undefined;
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

function open(url: string): WebSocket {
  const opened = new WebSocket(url);
  opened.binaryType = "arraybuffer";
  opened.onopen = () => {
    for (const content of unsent) opened.send(content);
    unsent = [];
    tell("open");
  };
  opened.onclose = () => tell("close");
  opened.onmessage = ({ data }: MessageEvent<string | ArrayBuffer>) => tell({ data });
  return opened;
}

globalThis.onmessage = ({ data: command }: MessageEvent<SocketCommand>) => {
  if (command === "next") {
    isPageReady = true;
    tellAll();
  } else if (command === "close") socket?.close();
  else if ("url" in command) socket = open(command.url);
  else if (socket?.readyState === WebSocket.CONNECTING) unsent.push(command.content as Uint8Array<ArrayBuffer>);
  else socket?.send(command.content as Uint8Array<ArrayBuffer>);
};
