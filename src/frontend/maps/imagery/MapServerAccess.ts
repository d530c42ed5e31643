import { DaxelError } from "#core/errors/DaxelError.ts";
import { limitAnswer } from "#frontend/services/limitAnswer.ts";
import { getHttpOrigin } from "./httpOrigin.ts";
import { RouteQueue } from "./RouteQueue.ts";

/** How long a server may take to begin its answer, and how long for all of it. */
const defaultTimeoutMs = 10_000;
const bodyTimeoutMs = 60_000;
/** The largest descriptions of services and lists of features have some ten megabytes. */
const defaultMaxBytes = 2 ** 26;

/**
 * The way to servers that models name: those of map layers, reality models and pictures of the sky. People are asked once
 * for each server that they haven't added themselves: its owner learns that they look at the model. Servers that the page
 * can't read itself are asked through its own server.
 */
export class MapServerAccess {
  /** Asks people whether the page may use a server. Without it all servers are used. */
  confirm: ((origin: string) => Promise<boolean>) | undefined;
  /**
   * Returns the address at which the page's own server fetches from another server: for those on plain `http:`, and
   * those that refuse pages of other origins. Resolves to `undefined` when people don't want that. Without it they can't be
   * read.
   */
  openRoute: ((origin: string) => Promise<string | undefined>) | undefined;
  /**
   * Shows a sign-in page in the person's browser, and resolves to the address at which that comes back: its own one takes
   * the place of `redirect_uri`. Without it the page opens a window.
   */
  openSignInPage: ((page: string) => Promise<string>) | undefined;
  /** The app's own services. The page asks them itself, and people aren't asked. */
  readonly ownOrigins = new Set<string>();

  private readonly answers = new Map<string, Promise<boolean>>();
  /** The origins of servers that people don't want. */
  private readonly refusedOrigins = new Set<string>();
  /** Ways to servers that the page can't read itself, keyed by origin. */
  private readonly routes = new Map<string, Promise<string>>();
  /** The servers that the page can read itself: see `getReadableKey`. */
  private readonly readable = new Set<string>();
  private readonly queue = new RouteQueue();

  /** Says that people have chosen this address themselves. */
  allow(url: string): void {
    const origin = getHttpOrigin(url);
    if (!origin) return;
    this.answers.set(origin, Promise.resolve(true));
    this.refusedOrigins.delete(origin);
    // Its host may have several servers, and the page can't read all of them.
    this.readable.delete(origin);
  }

  /** Whether people have refused the server of an address. */
  isRefused(url: string): boolean {
    return this.refusedOrigins.has(getHttpOrigin(url) ?? "");
  }

  /**
   * Sends a request. Rejects with "MapServerRefused" when people don't want the server, and with a "TimeoutError" when it
   * doesn't begin to answer. Reading the answer fails with an `AnswerTooLargeError` after `maxBytes`.
   */
  async fetch(url: string, options: MapRequestOptions = {}): Promise<Response> {
    const origin = await this.expectAllowed(url);
    const { timeoutMs = defaultTimeoutMs, maxBytes = defaultMaxBytes, ...init } = options;
    const credentials = origin === getPageOrigin() ? "same-origin" : "omit";
    const response = await this.send(origin, url, { credentials, ...init }, timeoutMs);
    return limitAnswer(response, url, maxBytes);
  }

  /**
   * Posts a form, or a record as JSON, to open a session or for a token. It never goes on to where the server may send it.
   */
  async post(url: string, body: URLSearchParams | object): Promise<Response> {
    const origin = await this.expectAllowed(url);
    const content =
      body instanceof URLSearchParams
        ? { body }
        : { body: JSON.stringify(body), headers: { "content-type": "application/json" } };
    const init: RequestInit = { method: "POST", ...content, credentials: "omit", redirect: "error" };
    // What can't be read isn't posted a second time: a code for a token is good only once.
    const route = await this.findRoute(origin);
    if (route !== undefined) return this.sendThrough(origin, route, url, init, defaultTimeoutMs);
    return limitAnswer(await fetchInTime(url, init, defaultTimeoutMs), url, defaultMaxBytes);
  }

  /** Returns the origin of an address. */
  private async expectAllowed(url: string): Promise<string> {
    const origin = getHttpOrigin(url);
    if (!origin) throw new TypeError(`"${url}" is no web address`);
    if (this.isOwn(origin) || (await this.isAllowed(origin))) return origin;
    this.refusedOrigins.add(origin);
    throw createRefusal(origin);
  }

  private isOwn(origin: string): boolean {
    return origin === getPageOrigin() || this.ownOrigins.has(origin);
  }

  private isAllowed(origin: string): Promise<boolean> {
    let answer = this.answers.get(origin);
    if (!answer) {
      answer = this.confirm?.(origin) ?? Promise.resolve(true);
      this.answers.set(origin, answer);
      // Who couldn't be asked is asked again.
      answer.catch(() => this.answers.delete(origin));
    }
    return answer;
  }

  private async send(origin: string, url: string, init: RequestInit, timeoutMs: number): Promise<Response> {
    const known = await this.findRoute(origin);
    if (known !== undefined) return this.sendThrough(origin, known, url, init, timeoutMs);
    const readableKey = getReadableKey(origin, init);
    try {
      const response = await fetchInTime(url, init, timeoutMs);
      this.readable.add(readableKey);
      return response;
    } catch (error) {
      const mayNeedRoute = this.openRoute && !this.isOwn(origin) && !this.readable.has(readableKey);
      if (!mayNeedRoute || isTimeout(error) || init.credentials === "include" || init.body) throw error;
      // People are asked about a route only where that can help.
      if (!(await isAnswering(url, timeoutMs))) throw error;
      return this.sendThrough(origin, await this.openRouteTo(origin), url, init, timeoutMs);
    }
  }

  /** Resolves to `undefined` for servers that the page asks itself. */
  private async findRoute(origin: string): Promise<string | undefined> {
    if (this.openRoute && origin.startsWith("http:") && !this.isOwn(origin)) return this.openRouteTo(origin);
    return this.routes.get(origin);
  }

  private openRouteTo(origin: string): Promise<string> {
    let route = this.routes.get(origin);
    if (!route) {
      route = this.requestRoute(origin);
      this.routes.set(origin, route);
      route.catch(() => this.routes.delete(origin));
    }
    return route;
  }

  private async requestRoute(origin: string): Promise<string> {
    const route = await this.openRoute?.(origin);
    if (route !== undefined) return route;
    this.answers.set(origin, Promise.resolve(false));
    this.refusedOrigins.add(origin);
    throw createRefusal(origin);
  }

  /** The page's own server wants the page's cookie, and sends none on. It follows no redirects. */
  private async sendThrough(
    origin: string,
    route: string,
    url: string,
    init: RequestInit,
    timeoutMs: number,
  ): Promise<Response> {
    using _turn = await this.queue.wait(origin);
    const address = `${route}?url=${encodeURIComponent(url)}`;
    const response = await fetchInTime(address, { ...init, credentials: "same-origin" }, timeoutMs);
    return Object.defineProperty(response, "url", { value: url });
  }
}

export interface MapRequestOptions {
  /** GET unless given. */
  readonly method?: string;
  readonly headers?: Headers;
  readonly body?: BodyInit;
  /** "include" sends what the browser itself knows of the user. */
  readonly credentials?: "omit" | "include";
  readonly redirect?: RequestRedirect;
  readonly timeoutMs?: number;
  /** The largest size of the unpacked answer; 64 MB unless given. */
  readonly maxBytes?: number;
}

/** The error for a server that people don't want. */
export function createRefusal(origin: string): DaxelError {
  return new DaxelError({
    daxelErrorId: { scope: "map-layers", key: "MapServerRefused" },
    message: `Nobody has allowed to load anything from ${origin}`,
  });
}

/**
 * Browsers ask first whether a page may send a password. Many servers want the password for that question, too: then pages can
 * only read what is open to all.
 */
function getReadableKey(origin: string, { headers }: RequestInit): string {
  return new Headers(headers).has("authorization") ? `${origin} with a password` : origin;
}

function getPageOrigin(): string | undefined {
  return globalThis.location?.origin;
}

async function fetchInTime(url: string, init: RequestInit, timeoutMs: number): Promise<Response> {
  const controller = new AbortController();
  const timer = setTimeout(
    () => controller.abort(new DOMException(`${getHttpOrigin(url) ?? url} doesn't answer`, "TimeoutError")),
    timeoutMs,
  );
  try {
    const signal = AbortSignal.any([controller.signal, AbortSignal.timeout(timeoutMs + bodyTimeoutMs)]);
    return await fetch(url, { ...init, signal });
  } finally {
    clearTimeout(timer);
  }
}

function isTimeout(error: unknown): boolean {
  return error instanceof DOMException && error.name === "TimeoutError";
}

/** Whether a server answers that the page can't read. Otherwise pages don't learn whether it is dead or refuses them. */
async function isAnswering(url: string, timeoutMs: number): Promise<boolean> {
  try {
    await fetchInTime(url, { method: "HEAD", mode: "no-cors", credentials: "omit" }, timeoutMs);
    return true;
  } catch {
    return false;
  }
}
