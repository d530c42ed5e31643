import { CommonLoggerCategory } from "#common/CommonLoggerCategory.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { CorvaneStatus } from "#core/errors/CorvaneStatus.ts";
import { Logger } from "#core/logging/Logger.ts";
import { type Bytes, type Piece, parseBinaryJson, parsePiece, stringifyBinaryJson, toBytes } from "./binaryJson.ts";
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

/** Shorter byte values stay in the text, as base64: a frame of their own costs more. */
const inlineLimit = 512;
/** What is chained to it runs after the current work; much cheaper than Node's `queueMicrotask`. */
const turnEnd = Promise.resolve();
/** Messages wait for others of the same turn until their text has this length. */
const fullLength = 64 * 1024;

/**
 * Carries IPC messages over a web socket, on either end. What is sent in one turn of the event loop leaves together: a
 * text frame with the JSON of a message on each line, then the byte values of all of them, a binary frame each. A message
 * with byte values has their number before its JSON: `2:{"type":…}`. Long lists go ahead in pieces, a text frame each;
 * the messages of the text frame behind them name them by their numbers from 0.
 */
export class IpcWebSocketTransport implements IpcWebSocketCarrier {
  /** Longer messages would hold up everybody else's, and a socket ends its connection when a frame is too large. */
  static maxMessageSize = 32 * 1024 * 1024;

  private readonly socket: WebSocketLike;
  private isOpen: boolean;
  private hasClosed = false;
  private nextSequence = 0;
  /** What waits to be sent. */
  private lines: string[] = [];
  private parts: Bytes[] = [];
  private waitingLength = 0;
  /** How many pieces of long lists have left since the last flush. */
  private sentPieces = 0;
  /** Incoming messages from the first on whose byte values have not all arrived. */
  private readonly incoming: IncomingMessage[] = [];
  private incomingPieces: Piece[] = [];
  private readonly event = {};

  private readonly flush = (): void => {
    if (!this.isOpen || this.lines.length === 0) return;
    const { lines, parts } = this;
    this.lines = [];
    this.parts = [];
    this.waitingLength = 0;
    this.sentPieces = 0;
    this.socket.send(lines.length === 1 ? lines[0] : lines.join("\n"));
    for (const part of parts) this.socket.send(part);
  };

  constructor(socket: WebSocketLike) {
    this.socket = socket;
    this.isOpen = socket.readyState === 1;
    if (socket.binaryType === "blob") socket.binaryType = "arraybuffer"; // Node's buffers are fine as they are.
    socket.addEventListener("open", () => {
      this.isOpen = true;
      this.flush();
    });
    socket.addEventListener("message", ({ data }) => this.receive(data));
    socket.addEventListener("close", () => this.notifyClosed());
    socket.addEventListener("error", () => {}); // "close" follows.
  }

  /** Makes the socket the one that this process talks over; an earlier one is closed. */
  static connect(socket: WebSocketLike): IpcWebSocketTransport {
    const previous = IpcWebSocket.transport;
    if (previous instanceof IpcWebSocketTransport) previous.close();
    const transport = new IpcWebSocketTransport(socket);
    IpcWebSocket.transport = transport;
    return transport;
  }

  get isClosed(): boolean {
    return this.hasClosed;
  }

  close(): void {
    this.flush();
    this.socket.close();
    this.notifyClosed();
  }

  send(message: IpcWebSocketMessage): void {
    if (this.hasClosed) throw new CorvaneError(CorvaneStatus.ERROR, `The connection is closed (${message.channel})`);
    const parts: Bytes[] = [];
    // Messages leave in this order, so that the number is that of the sending.
    message.sequence = this.nextSequence;
    let size = 0;
    const sendPiece = (json: string): number => {
      size += json.length;
      checkSize(size, message);
      this.socket.send(json);
      return this.sentPieces++;
    };
    const text = stringifyBinaryJson(message, parts, inlineLimit, this.isOpen ? sendPiece : undefined) ?? "";
    size += text.length;
    for (const part of parts) size += part.length;
    checkSize(size, message);
    this.nextSequence++;
    if (this.lines.length === 0) turnEnd.then(this.flush);
    this.lines.push(parts.length === 0 ? text : `${parts.length}:${text}`);
    for (const part of parts) this.parts.push(part);
    this.waitingLength += text.length;
    if (this.waitingLength > fullLength) this.flush();
  }

  private receive(frame: unknown): void {
    if (typeof frame !== "string") {
      this.incoming[0]?.parts.push(ArrayBuffer.isView(frame) ? toBytes(frame) : new Uint8Array(frame as ArrayBuffer));
    } else if (frame.startsWith("[")) {
      this.receivePiece(frame);
    } else {
      for (const line of frame.split("\n")) this.incoming.push(readLine(line, this.incomingPieces));
      this.incomingPieces = [];
    }
    for (let next = this.incoming.at(0); next && next.parts.length >= next.count; next = this.incoming.at(0)) {
      this.incoming.shift();
      this.deliver(next);
    }
  }

  private receivePiece(json: string): void {
    try {
      this.incomingPieces.push(parsePiece(json));
    } catch (error) {
      Logger.logError(CommonLoggerCategory.Ipc, error);
    }
  }

  private deliver({ text, parts, pieces }: IncomingMessage): void {
    // After a reconnection, answers to the old page would reach the new one.
    if (IpcWebSocket.transport !== this) return;
    try {
      const message = parseBinaryJson(text, parts, pieces);
      if (!isMessage(message)) return;
      for (const receiver of IpcWebSocket.receivers) receiver(this.event, message);
    } catch (error) {
      Logger.logError(CommonLoggerCategory.Ipc, error);
    }
  }

  private notifyClosed(): void {
    if (this.hasClosed) return;
    this.hasClosed = true;
    this.lines = [];
    this.parts = [];
    IpcWebSocket.onTransportClosed.raiseEvent(this);
  }
}

interface IncomingMessage {
  readonly text: string;
  /** How many byte values belong to it. */
  readonly count: number;
  readonly parts: Uint8Array[];
  /** Pieces of the long lists in this message and in those of the same frame. */
  readonly pieces: readonly Piece[];
}

function readLine(line: string, pieces: readonly Piece[]): IncomingMessage {
  const start = line.indexOf("{");
  return { text: line.slice(start), count: start > 0 ? Number.parseInt(line, 10) : 0, parts: [], pieces };
}

function checkSize(size: number, { channel }: IpcWebSocketMessage): void {
  const { maxMessageSize } = IpcWebSocketTransport;
  if (size <= maxMessageSize) return;
  const message = `A message of ${size} bytes is too large: at most ${maxMessageSize} (${channel})`;
  throw new CorvaneError(CorvaneStatus.ERROR, message);
}

/** Whether it is a message of a kind that this version knows. */
function isMessage(value: unknown): value is IpcWebSocketMessage {
  const { type, channel } = value as IpcWebSocketMessage;
  return (
    type >= IpcWebSocketMessageType.Send && type <= IpcWebSocketMessageType.Response && typeof channel === "string"
  );
}
