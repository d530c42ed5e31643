import { randomUUID } from "node:crypto";
import type { IncomingMessage, ServerResponse } from "node:http";
import { Logger } from "#core/logging/Logger.ts";

export const logCategory = "DaxelLumaro.LocalServices";

/** Somebody who is signed in. */
export interface ServiceUser {
  readonly id: string;
  readonly displayName: string;
}

export interface PublicCall {
  readonly request: IncomingMessage;
  readonly response: ServerResponse;
  /** What stands in the path for the names in braces. */
  readonly params: Readonly<Record<string, string>>;
  readonly query: Query;
  readonly url: URL;
}

export interface Call extends PublicCall {
  readonly user: ServiceUser;
}

/** Returns the body of the answer as an object, or nothing when there is none or it has sent the answer itself. */
export type Handler<C extends PublicCall = Call> = (call: C) => unknown;

/** Handlers, keyed by method and path, as in "GET /varnixs/{id}". If several fit, the first one is called. */
export type Routes<C extends PublicCall = Call> = Readonly<Record<string, Handler<C>>>;

export interface ServiceOptions {
  /** The address at which the services are asked. */
  readonly origin: string;
  /** The origin of the only page that may ask them. */
  readonly pageOrigin: string;
  /** `undefined` when the token isn't good. */
  findUser(accessToken: string): ServiceUser | undefined;
  /** Anybody may ask those. */
  readonly publicRoutes: Routes<PublicCall>;
  readonly routes: Routes;
}

/** A failure with what the client needs to tell it from others. */
export class ServiceError extends Error {
  readonly status: number;
  readonly code: string;
  readonly details?: readonly { readonly target?: string; readonly message: string }[];

  constructor(status: number, code: string, message: string, details?: ServiceError["details"]) {
    super(message);
    this.status = status;
    this.code = code;
    this.details = details;
  }
}

/** Handles requests of this machine's host, of its page, and of nobody else. */
export function createRequestListener(options: ServiceOptions) {
  const publicRoutes = compileRoutes(options.publicRoutes);
  const routes = compileRoutes(options.routes);
  const { host } = new URL(options.origin);

  const answer = async (request: IncomingMessage, response: ServerResponse): Promise<unknown> => {
    if (request.headers.host !== host) throw new ServiceError(421, "MisdirectedRequest", "Another host is meant");
    const url = new URL(`${options.origin}/${(request.url ?? "").replace(/^\/+/, "")}`);
    const { origin } = request.headers;
    // Its own pages have forms.
    const isAllowed = origin === undefined || origin === options.pageOrigin || origin === options.origin;
    if (!isAllowed) throw new ServiceError(403, "ForeignPage", "This page may not ask");
    if (origin === options.pageOrigin) allowPage(response, origin);
    if (request.method === "OPTIONS") return undefined;

    const path = `${request.method} ${url.pathname.replace(/\/$/, "")}`;
    const query = new Query(url.searchParams);
    const open = findRoute(publicRoutes, path);
    if (open) return open.handler({ request, response, url, query, params: open.params });
    const [, token] = /^Bearer (.+)$/i.exec(request.headers.authorization ?? "") ?? [];
    const user = token && options.findUser(token);
    if (!user) throw new ServiceError(401, "Unauthorized", "Sign in first");
    const known = findRoute(routes, path);
    if (!known) throw new ServiceError(404, "NotFound", `Nothing is at ${url.pathname}`);
    return known.handler({ request, response, url, query, params: known.params, user });
  };

  return async (request: IncomingMessage, response: ServerResponse): Promise<void> => {
    const correlationId = String(request.headers["x-correlation-id"] ?? "");
    response.setHeader("x-correlation-id", /^[\w-]{1,64}$/.test(correlationId) ? correlationId : randomUUID());
    try {
      const body = await answer(request, response);
      if (!response.headersSent && !response.writableEnded) sendJson(response, response.statusCode, body);
    } catch (error) {
      sendError(response, error);
    }
  };
}

/** `undefined` sends no body. */
export function sendJson(response: ServerResponse, status: number, body: unknown): void {
  if (body === undefined) {
    response.writeHead(status === 200 ? 204 : status).end();
    return;
  }
  const bytes = Buffer.from(JSON.stringify(body));
  response.writeHead(status, { "content-type": "application/json", "content-length": bytes.length }).end(bytes);
}

/** Reads the JSON text that came with a request. */
export async function readJson(request: IncomingMessage, maxBytes = 2 ** 20): Promise<Record<string, unknown>> {
  const pieces: Buffer[] = [];
  let size = 0;
  for await (const piece of request as AsyncIterable<Buffer>) {
    size += piece.length;
    if (size > maxBytes) throw new ServiceError(413, "TooLarge", `More than ${maxBytes} bytes`);
    pieces.push(piece);
  }
  try {
    const body: unknown = JSON.parse(Buffer.concat(pieces).toString());
    if (typeof body === "object" && body !== null && !Array.isArray(body)) return body as Record<string, unknown>;
  } catch {
    // The same answer as for other texts.
  }
  throw new ServiceError(422, "InvalidBody", "The body must be a JSON object");
}

/** The query of an address. Letter case of names doesn't count, and "null" means that there is no value. */
export class Query {
  private readonly values = new Map<string, string>();

  constructor(params: URLSearchParams) {
    for (const [name, value] of params) if (value !== "null") this.values.set(name.toLowerCase(), value);
  }

  get(name: string): string | undefined {
    return this.values.get(name.toLowerCase());
  }

  /** `fallback` when there is no such value, or no number from `low` to `high`. */
  getNumber(name: string, fallback: number, low = 0, high = Number.MAX_SAFE_INTEGER): number {
    const value = this.get(name);
    if (!value || !/^\d+$/.test(value)) return fallback;
    return Math.min(Math.max(Number(value), low), high);
  }
}

interface CompiledRoute<C extends PublicCall> {
  readonly pattern: RegExp;
  readonly handler: Handler<C>;
}

function compileRoutes<C extends PublicCall>(routes: Routes<C>): CompiledRoute<C>[] {
  return Object.entries(routes).map(([path, handler]) => {
    const text = path
      .replace(/[.$]/g, "\\$&")
      .replace(/\{(\w+)\}/g, "(?<$1>[^/]+)")
      .replace(/\/\*$/, "(?:/.*)?");
    return { pattern: new RegExp(`^${text}$`), handler };
  });
}

function findRoute<C extends PublicCall>(routes: readonly CompiledRoute<C>[], path: string) {
  for (const { pattern, handler } of routes) {
    const match = pattern.exec(path);
    if (match) return { handler, params: Object.fromEntries(Object.entries(match.groups ?? {}).map(decode)) };
  }
  return undefined;
}

function decode([name, value]: [string, string]): [string, string] {
  try {
    return [name, decodeURIComponent(value)];
  } catch {
    throw new ServiceError(404, "NotFound", "The address isn't encoded as addresses are");
  }
}

/** Lets a page of that origin read the response. */
function allowPage(response: ServerResponse, origin: string): void {
  response.setHeader("access-control-allow-origin", origin);
  response.setHeader("vary", "origin");
  response.setHeader("access-control-expose-headers", "x-correlation-id, x-total-count");
  response.setHeader("access-control-allow-methods", "GET, HEAD, POST, PUT, PATCH, DELETE");
  const headers =
    "authorization, accept, content-type, prefer, x-correlation-id, x-max-return, cache-control, traceparent, x-goog-fieldmask";
  response.setHeader("access-control-allow-headers", headers);
  response.setHeader("access-control-max-age", "3600");
}

function sendError(response: ServerResponse, error: unknown): void {
  if (!(error instanceof ServiceError)) Logger.logError(logCategory, error);
  if (response.headersSent) {
    // The client mustn't take the part that it got for all.
    response.destroy();
    return;
  }
  if (!(error instanceof ServiceError)) {
    sendJson(response, 500, { error: { code: "InternalError", message: "The local services failed: see the log" } });
    return;
  }
  const { status, code, message, details } = error;
  sendJson(response, status, { error: { code, message, details } });
}
