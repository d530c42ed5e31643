import { randomBytes, timingSafeEqual } from "node:crypto";
import type { IncomingMessage, Server, ServerResponse } from "node:http";
import type { AddressInfo, Socket } from "node:net";
import { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import type { ReadableStream } from "node:stream/web";
import type { WebSocket, WebSocketServer } from "ws";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";

// An import would load all of `fetch` too, which the browser's start would have to wait for.
const { createServer, STATUS_CODES } = process.getBuiltinModule("node:http");

export type RequestHandler = (request: Request) => Response | Promise<Response>;

/** A web socket's connection before the handshake, on its way to another process. */
export interface DetachedSocket {
  readonly socket: Socket;
  /** What the other process needs to complete the handshake. */
  readonly upgrade: { readonly url: string; readonly headers: IncomingMessage["headers"]; readonly head: Uint8Array };
}

/** A checked request for a web socket, not yet answered: use exactly one of the three operations. */
export interface SocketUpgrade {
  readonly url: URL;
  accept(): WebSocket;
  /** 503 unless given. */
  refuse(status?: number): void;
  /** Hands the socket over to `UtilityProcess.adoptSocket`. */
  detach(): DetachedSocket;
}

const host = "page.lumaro.localhost";
const cookieName = "lumaro-key";
/** More than the longest text of a message link, whose characters take up to three bytes. */
const maxSocketMessage = 100 * 1024 * 1024;

/**
 * Serves the pages of this app's windows, and only them, on a random loopback port.
 * The browser is set to find `origin` there, so the page's storage outlives the port.
 */
export class PageServer {
  readonly origin = `http://${host}`;
  /** Secret of this launch. The app's browser sends it with every request. */
  readonly cookie = { name: cookieName, value: randomBytes(32).toString("hex") };
  private readonly server: Server;
  /** Loaded with the first web socket: the browser's start would have to wait for it. */
  private sockets: Promise<WebSocketServer> | undefined;
  private readonly handlers = new Map<string, RequestHandler>();
  private readonly socketListeners = new Map<string, (upgrade: SocketUpgrade) => void>();

  private constructor() {
    this.server = createServer((request, response) => {
      this.answer(request, response).catch((error: unknown) => {
        // The browser went away in the middle, or a body broke off: an honest end is all that is left.
        response.destroy(error instanceof Error ? error : undefined);
      });
    });
    this.server.on("upgrade", (request: IncomingMessage, socket: Socket, head: Buffer) => {
      this.upgrade(request, socket, head).catch(UnexpectedErrors.handle);
    });
  }

  static async listen(): Promise<PageServer> {
    const page = new PageServer();
    await new Promise<void>((resolve, reject) => {
      page.server.once("error", reject).listen(0, "127.0.0.1", resolve);
    });
    return page;
  }

  get port(): number {
    return (this.server.address() as AddressInfo).port;
  }

  /**
   * The browser switch that leads `origin` here. Cookies don't tell ports apart: on any other port of the host a
   * program of another user could listen there, and would be sent the key.
   */
  get resolverSwitch(): string {
    return `--host-resolver-rules=MAP ${host}:80 127.0.0.1:${this.port}, MAP ${host} ~NOTFOUND`;
  }

  /**
   * Handles every request whose path is `prefix` or lies below it; the longest prefix wins. Returns a function that
   * removes it.
   */
  handle(prefix: string, handler: RequestHandler): () => void {
    const path = prefix.replace(/\/$/, "");
    this.handlers.set(path, handler);
    return () => {
      if (this.handlers.get(path) === handler) this.handlers.delete(path);
    };
  }

  /** Takes the web sockets that a page opens on exactly this path. Returns a function that removes it. */
  onSocket(path: string, listener: (upgrade: SocketUpgrade) => void): () => void {
    this.socketListeners.set(path, listener);
    return () => {
      if (this.socketListeners.get(path) === listener) this.socketListeners.delete(path);
    };
  }

  /** Ends every connection, except for the sockets that other processes have taken over. */
  async close(): Promise<void> {
    for (const socket of (await this.sockets)?.clients ?? []) socket.terminate();
    // Its callback would wait for the other processes.
    this.server.close();
    this.server.closeAllConnections();
  }

  private async answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const isOwnPage = ["same-origin", "none"].includes(String(request.headers["sec-fetch-site"]));
    if (!isOwnPage || !this.isOwnBrowser(request)) {
      response.writeHead(403).end();
      return;
    }
    const url = this.readUrl(request);
    const handler = this.findHandler(url.pathname);
    let answer: Response;
    try {
      answer = (await handler?.(toRequest(url, request))) ?? new Response(null, { status: 404 });
    } catch (error) {
      UnexpectedErrors.handle(error);
      answer = new Response(null, { status: 500 });
    }
    response.writeHead(answer.status, answer.statusText, [...answer.headers].flat());
    if (answer.body) await pipeline(Readable.fromWeb(answer.body as ReadableStream), response);
    else response.end();
  }

  private findHandler(path: string): RequestHandler | undefined {
    for (let end = path.length; end >= 0; end = end === 0 ? -1 : path.lastIndexOf("/", end - 1)) {
      const handler = this.handlers.get(path.slice(0, end));
      if (handler) return handler;
    }
    return undefined;
  }

  private async upgrade(request: IncomingMessage, socket: Socket, head: Buffer): Promise<void> {
    const refuse = (status: number): void => {
      socket.end(`HTTP/1.1 ${status} ${STATUS_CODES[status]}\r\nConnection: close\r\nContent-Length: 0\r\n\r\n`);
    };
    socket.on("error", () => socket.destroy());
    // Browsers send no Sec-Fetch-Site with a web socket, but always an Origin.
    if (request.headers.origin === undefined || !this.isOwnBrowser(request)) {
      refuse(403);
      return;
    }
    this.sockets ??= createSocketServer();
    const sockets = await this.sockets;
    const url = this.readUrl(request);
    const listener = this.socketListeners.get(url.pathname);
    if (!listener) {
      refuse(404);
      return;
    }
    listener({
      url,
      refuse: (status = 503) => refuse(status),
      accept: () => {
        let accepted: WebSocket | undefined;
        sockets.handleUpgrade(request, socket, head, (webSocket) => {
          accepted = webSocket;
        });
        if (!accepted) throw new Error(`Not a web-socket handshake: ${url.pathname}`);
        // What breaks off is reported by "close".
        return accepted.on("error", () => {});
      },
      detach: () => ({ socket, upgrade: { url: request.url ?? "/", headers: request.headers, head } }),
    });
  }

  private isOwnBrowser({ headers }: IncomingMessage): boolean {
    if (headers.host !== host || (headers.origin !== undefined && headers.origin !== this.origin)) return false;
    const expected = Buffer.from(`${cookieName}=${this.cookie.value}`);
    // A page can set another cookie of this name for some of its paths, which then comes first.
    return (headers.cookie ?? "").split("; ").some((cookie) => {
      const given = Buffer.from(cookie);
      return given.length === expected.length && timingSafeEqual(given, expected);
    });
  }

  /** The path is appended, not resolved: one that begins with two slashes would name another host. */
  private readUrl({ url = "/" }: IncomingMessage): URL {
    return new URL(`${this.origin}/${url.replace(/^\//, "")}`);
  }
}

async function createSocketServer(): Promise<WebSocketServer> {
  const { WebSocketServer } = await import("ws");
  return new WebSocketServer({ noServer: true, maxPayload: maxSocketMessage });
}

function toRequest(url: URL, request: IncomingMessage): Request {
  const headers = new Headers();
  for (const [name, value] of Object.entries(request.headers)) {
    // The key is between the browser and this server.
    if (value !== undefined && name !== "cookie") headers.set(name, String(value));
  }
  const hasBody = request.method !== "GET" && request.method !== "HEAD";
  const body = hasBody ? (Readable.toWeb(request) as RequestInit["body"]) : undefined;
  return new Request(url, { method: request.method, headers, body, duplex: "half" });
}
