import { CommonLoggerCategory } from "#common/CommonLoggerCategory.ts";
import { CorvaneError } from "#core/CorvaneError.ts";
import { CorvaneStatus } from "#core/CorvaneStatus.ts";
import { Logger } from "#core/Logger.ts";
import { UnexpectedErrors } from "#core/UnexpectedErrors.ts";
import { type Bytes, parseBinaryJson, stringifyBinaryJson } from "./binaryJson.ts";
import {
  IpcWebSocket,
  type IpcWebSocketCarrier,
  type IpcWebSocketMessage,
  IpcWebSocketMessageType,
} from "./IpcWebSocket.ts";

/** What a page's `WebSocket` and that of the package `ws` have in common. */
export interface WebSocketLike {
  binaryType: string;
  /** 0 while connecting, 1 when open. */
  readonly readyState: number;
  send(content: string | Bytes): void;
  close(): void;
  addEventListener(type: "open" | "close" | "error", listener: () => void): void;
  addEventListener(type: "message", listener: (event: { readonly data: unknown }) => void): void;
}

/** A frame for each of them costs more than base64 within the text. */
const inlineLimit = 512;

/**
 * Carries IPC messages over a web socket, on either end. A message is one text frame with its JSON; bytes follow as
 * binary frames of their own, and their number stands before the JSON: `2:{"type":…}`.
 */
export class IpcWebSocketTransport implements IpcWebSocketCarrier {
  /** Longer messages would hold up everybody else's, and a socket ends its connection when a frame is too large. */
  static maxMessageSize = 32 * 1024 * 1024;

  private readonly socket: WebSocketLike;
  /** Frames that wait for the socket to open. */
  private queue: (string | Bytes)[] | undefined;
  private nextSequence = 0;
  private hasClosed = false;
  /** An incoming message whose bytes have not all arrived. */
  private incoming: { readonly text: string; readonly count: number; readonly parts: Uint8Array[] } | undefined;
  private readonly event = {};

  constructor(socket: WebSocketLike) {
    this.socket = socket;
    socket.binaryType = "arraybuffer";
    if (socket.readyState === 0) this.queue = [];
    socket.addEventListener("open", () => this.sendQueue());
    socket.addEventListener("message", ({ data }) => this.receive(data));
    socket.addEventListener("close", () => this.notifyClosed());
    socket.addEventListener("error", () => {}); // "close" follows.
  }

  /** Makes the socket the one that this process talks over; an earlier one is closed. */
  static connect(socket: WebSocketLike): IpcWebSocketTransport {
    const previous: IpcWebSocketCarrier | undefined = IpcWebSocket.transport;
    if (previous instanceof IpcWebSocketTransport) previous.close();
    const transport = new IpcWebSocketTransport(socket);
    IpcWebSocket.transport = transport;
    return transport;
  }

  get isClosed(): boolean {
    return this.hasClosed;
  }

  close(): void {
    this.socket.close();
    this.notifyClosed();
  }

  send(message: IpcWebSocketMessage): void {
    if (this.hasClosed) throw new CorvaneError(CorvaneStatus.ERROR, `The connection is closed (${message.channel})`);
    const frames = this.serialize(message);
    if (this.queue) this.queue.push(...frames);
    else for (const frame of frames) this.socket.send(frame);
  }

  /** The message's frames. It takes its number here: frames leave in this order, also when they have to wait. */
  protected serialize(message: IpcWebSocketMessage): (string | Bytes)[] {
    message.sequence = this.nextSequence;
    const parts: Bytes[] = [];
    const text = stringifyBinaryJson(message, parts, inlineLimit) ?? "";
    const size = parts.reduce((sum, part) => sum + part.length, text.length);
    if (size > IpcWebSocketTransport.maxMessageSize)
      throw new CorvaneError(
        CorvaneStatus.ERROR,
        `A message of ${size} bytes is too large: at most ${IpcWebSocketTransport.maxMessageSize} (${message.channel})`,
      );
    this.nextSequence++;
    return parts.length === 0 ? [text] : [`${parts.length}:${text}`, ...parts];
  }

  /** Takes the next frame; answers the message that it completes. Throws when the frame makes no sense. */
  protected notifyIncoming(frame: unknown): IpcWebSocketMessage | undefined {
    if (typeof frame === "string") {
      if (this.incoming) {
        this.incoming = undefined;
        Logger.logWarning(CommonLoggerCategory.Ipc, "A message was dropped: some of its bytes did not come");
      }
      if (frame.startsWith("{")) return parseMessage(frame, []);
      const colon = frame.indexOf(":");
      const count = Number(frame.slice(0, colon));
      if (!(count > 0)) throw new SyntaxError(`Not a message: ${frame.slice(0, 40)}`);
      this.incoming = { text: frame.slice(colon + 1), count, parts: [] };
      return undefined;
    }
    const incoming = this.incoming;
    if (!incoming || !(frame instanceof ArrayBuffer)) throw new TypeError("Bytes that belong to no message");
    incoming.parts.push(new Uint8Array(frame));
    if (incoming.parts.length < incoming.count) return undefined;
    this.incoming = undefined;
    return parseMessage(incoming.text, incoming.parts);
  }

  private receive(frame: unknown): void {
    let message: IpcWebSocketMessage | undefined;
    try {
      message = this.notifyIncoming(frame);
    } catch (error) {
      Logger.logError(CommonLoggerCategory.Ipc, error);
      return;
    }
    // After a reconnection, answers to the old page would reach the new one.
    if (!message || IpcWebSocket.transport !== this) return;
    for (const receiver of IpcWebSocket.receivers) {
      try {
        receiver(this.event, message);
      } catch (error) {
        UnexpectedErrors.handle(error);
      }
    }
  }

  private sendQueue(): void {
    const frames = this.queue ?? [];
    this.queue = undefined;
    for (const frame of frames) this.socket.send(frame);
  }

  private notifyClosed(): void {
    if (this.hasClosed) return;
    this.hasClosed = true;
    this.queue = undefined;
    IpcWebSocket.onTransportClosed.raiseEvent(this);
  }
}

/** `undefined` for a kind of message that this version doesn't know. */
function parseMessage(text: string, parts: readonly Uint8Array[]): IpcWebSocketMessage | undefined {
  const message = parseBinaryJson(text, parts) as IpcWebSocketMessage;
  const isKnown = message.type >= IpcWebSocketMessageType.Send && message.type <= IpcWebSocketMessageType.Response;
  return isKnown && typeof message.channel === "string" ? message : undefined;
}
