import type { WebSocketLike } from "#common/ipc/IpcWebSocketTransport.ts";

/** What the page tells the worker of a socket. "next" asks for what has come since the last events. */
export type SocketCommand = { readonly content: string | Uint8Array } | "next" | "close";

/** What the worker tells the page: the data of a message, or what has happened. */
export type SocketEvent = { readonly data: string | ArrayBuffer } | "open" | "close";

type Listener = (event: { readonly data: unknown }) => void;

/**
 * A web socket that a worker holds. Browsers hand large messages to a socket's thread in many small pieces: while the page
 * is busy drawing, each piece waits for a frame, and tiles take seconds to arrive. From the worker, all messages that have
 * come meanwhile arrive at once.
 */
export class WorkerSocket implements WebSocketLike {
  binaryType = "arraybuffer";
  /** Open from the start: the worker keeps messages until the connection is there. */
  private state = 1;
  private readonly worker: Worker;
  private readonly listeners: { readonly type: string; readonly listener: Listener }[] = [];

  constructor(url: string | URL) {
    // The worker finds the address in its name: messages wait until the page's thread is free.
    this.worker = new Worker(new URL("./socketWorker.ts", import.meta.url), { type: "module", name: String(url) });
    this.worker.onmessage = ({ data: events }: MessageEvent<readonly SocketEvent[]>) => {
      this.post("next");
      for (const event of events) this.receive(event);
    };
    this.worker.onerror = () => this.receive("close");
  }

  get readyState(): number {
    return this.state;
  }

  addEventListener(type: string, listener: Listener): void {
    this.listeners.push({ type, listener });
  }

  send(content: string | Uint8Array): void {
    this.post({ content });
  }

  close(): void {
    this.post("close");
  }

  private post(command: SocketCommand): void {
    this.worker.postMessage(command);
  }

  private receive(event: SocketEvent): void {
    if (typeof event === "object") {
      this.raise("message", event.data);
    } else if (event === "open") {
      this.raise("open");
    } else if (this.state !== 3) {
      this.state = 3;
      this.worker.terminate();
      this.raise("close");
    }
  }

  private raise(type: string, data?: unknown): void {
    for (const each of this.listeners) if (each.type === type) each.listener({ data });
  }
}
