import { DaxelError } from "#core/errors/DaxelError.ts";
import { getHttpOrigin } from "./httpOrigin.ts";
import { RouteQueue } from "./RouteQueue.ts";

/** How long a server may take to begin its answer, and how long for all of it. */
const defaultTimeoutMs = 10_000;
const bodyTimeoutMs = 60_000;

/**
 * The way to servers of map layers. People are asked once for each server that they haven't added themselves: its owner
 * learns that they look at the model. Servers that the page can't read itself are asked through its own server.
 */
export class MapServerAccess {
  /** Asks people whether the page may use a server. Without it all servers are used. */
  confirm: ((origin: string) => Promise<boolean>) | undefined;
  /**
   * Returns the address at which the page's own server fetches from another server: for those on plain `http:`, and
   * those that refuse pages of other origins. Without it they can't be read.
   */
  openRoute: ((origin: string) => Promise<string>) | undefined;
  /**
   * Shows a sign-in page in the person's browser, and resolves to the address at which that comes back: its own one takes
   * the place of `redirect_uri`. Without it the page opens a window.
   */
  openSignInPage: ((page: string) => Promise<string>) | undefined;

  private readonly answers = new Map<string, Promise<boolean>>();
  /** Ways to servers that the page can't read itself, keyed by origin. */
  private readonly routes = new Map<string, Promise<string>>();
  private readonly queue = new RouteQueue();

  /** Says that people have chosen this address themselves. */
  allow(url: string): void {
    const origin = getHttpOrigin(url);
    if (origin) this.answers.set(origin, Promise.resolve(true));
  }

  /**
   * Sends a GET. Rejects with "MapServerRefused" when people don't want the server, and with a "TimeoutError" when it
   * doesn't begin to answer.
   */
  async fetch(url: string, options: MapRequestOptions = {}): Promise<Response> {
    const origin = await this.expectAllowed(url);
    using _turn = this.isRouted(origin) ? await this.queue.wait(origin) : undefined;
    const { timeoutMs = defaultTimeoutMs, ...init } = options;
    const controller = new AbortController();
    const timer = setTimeout(
      () => controller.abort(new DOMException(`${origin} doesn't answer`, "TimeoutError")),
      timeoutMs,
    );
    try {
      const signal = AbortSignal.any([controller.signal, AbortSignal.timeout(timeoutMs + bodyTimeoutMs)]);
      return await this.send(origin, url, { credentials: "omit", ...init, signal });
    } finally {
      clearTimeout(timer);
    }
  }

  /**
   * Posts a form, or a record as JSON, to open a session or for a token. It never goes on to where the server may send it.
   */
  async post(url: string, body: URLSearchParams | object): Promise<Response> {
    const origin = await this.expectAllowed(url);
    using _turn = this.isRouted(origin) ? await this.queue.wait(origin) : undefined;
    const content =
      body instanceof URLSearchParams
        ? { body }
        : { body: JSON.stringify(body), headers: { "content-type": "application/json" } };
    const signal = AbortSignal.timeout(defaultTimeoutMs);
    const init: RequestInit = { method: "POST", ...content, credentials: "omit", redirect: "error", signal };
    // What can't be read isn't posted a second time: a code for a token is good only once.
    const route = await this.findRoute(origin);
    return route === undefined ? fetch(url, init) : sendThrough(route, url, init);
  }

  /** Returns the origin of an address. */
  private async expectAllowed(url: string): Promise<string> {
    const origin = getHttpOrigin(url);
    if (!origin) throw new TypeError(`"${url}" is no web address`);
    if (await this.isAllowed(origin)) return origin;
    throw new DaxelError({
      daxelErrorId: { scope: "map-layers", key: "MapServerRefused" },
      message: `Nobody has allowed to load maps from ${origin}`,
    });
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

  private isRouted(origin: string): boolean {
    return this.openRoute !== undefined && (origin.startsWith("http:") || this.routes.has(origin));
  }

  private async send(origin: string, url: string, init: RequestInit): Promise<Response> {
    const route = await this.findRoute(origin);
    if (route !== undefined) return sendThrough(route, url, init);
    const { openRoute } = this;
    try {
      return await fetch(url, init);
    } catch (error) {
      // A page can't see whether the server is dead or only refuses pages of other origins.
      if (!openRoute || init.signal?.aborted || init.credentials === "include") throw error;
      const response = await sendThrough(await openRoute(origin), url, init);
      if (response.ok) this.openRouteTo(origin, openRoute);
      return response;
    }
  }

  /** Resolves to `undefined` for servers that the page asks itself. */
  private async findRoute(origin: string): Promise<string | undefined> {
    const { openRoute } = this;
    if (openRoute && this.isRouted(origin)) this.openRouteTo(origin, openRoute);
    return this.routes.get(origin);
  }

  private openRouteTo(origin: string, openRoute: (origin: string) => Promise<string>): void {
    if (this.routes.has(origin)) return;
    const route = openRoute(origin);
    this.routes.set(origin, route);
    route.catch(() => this.routes.delete(origin));
  }
}

export interface MapRequestOptions {
  readonly headers?: Headers;
  /** "include" sends what the browser itself knows of the user. */
  readonly credentials?: "omit" | "include";
  readonly redirect?: RequestRedirect;
  readonly timeoutMs?: number;
}

/** The page's own server wants the page's cookie, and sends none on. It follows no redirects. */
async function sendThrough(route: string, url: string, init: RequestInit): Promise<Response> {
  const response = await fetch(`${route}?url=${encodeURIComponent(url)}`, { ...init, credentials: "same-origin" });
  return Object.defineProperty(response, "url", { value: url });
}
