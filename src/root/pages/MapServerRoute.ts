import { LogCategory } from "#common/host/LogCategory.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { Logger } from "#core/logging/Logger.ts";
import type { PageServer } from "#shell/PageServer.ts";

const path = "/map-server";
/** How long a map service may take to answer. */
const timeoutMs = 60_000;
/** The only headers that go on, in either direction. */
const sentHeaders = ["accept", "authorization", "content-type", "range"];
const returnedHeaders = ["content-type", "cache-control", "content-range", "etag", "expires", "last-modified"];

/**
 * Fetches maps, reality models and pictures for the page from servers that it can't read itself: those on plain `http:`,
 * and those that don't allow pages of others. It asks only servers that people have allowed.
 */
export class MapServerRoute {
  private readonly origins = new Set<string>();

  /**
   * Allows servers, and returns the path for them at the page's own server. The address asked for follows as `?url=`.
   */
  allow(...addresses: string[]): string {
    for (const origin of addresses.map(getWebOrigin)) this.origins.add(origin);
    return path;
  }

  addTo(server: PageServer): void {
    server.handle(path, (request) => this.answer(request));
  }

  async answer(request: Request): Promise<Response> {
    const { method, url, headers } = request;
    const target = URL.parse(new URL(url).searchParams.get("url") ?? "");
    if (!["GET", "HEAD", "POST"].includes(method) || !target || target.username !== "")
      return new Response(null, { status: 400 });
    // What comes from elsewhere is data: it must never get into the page as a script, a style or a frame of its own.
    const isData = headers.get("sec-fetch-dest") === "empty";
    if (!isData || !this.origins.has(target.origin)) return new Response(null, { status: 403 });
    // The size of what comes unpacked isn't that of what is sent.
    const isSizeAsked = method === "HEAD";
    const encoding = isSizeAsked ? { "accept-encoding": "identity" } : {};
    try {
      const answer = await fetch(target, {
        method,
        headers: { ...pick(headers, sentHeaders), ...getReferer(headers), ...encoding },
        body: method === "POST" ? await request.arrayBuffer() : null,
        // Another server may not be allowed.
        redirect: "manual",
        signal: AbortSignal.timeout(timeoutMs),
      });
      const isRedirect = answer.status >= 300 && answer.status < 400 && answer.status !== 304;
      return new Response(isRedirect ? null : answer.body, {
        status: isRedirect ? 502 : answer.status,
        headers: {
          ...pick(answer.headers, isSizeAsked ? [...returnedHeaders, "content-length"] : returnedHeaders),
          "Content-Security-Policy": "sandbox; default-src 'none'",
          "X-Content-Type-Options": "nosniff",
        },
      });
    } catch (error) {
      const details = { error: CorvaneError.getErrorMessage(error) };
      Logger.logWarning(LogCategory.Root, `The map server ${target.origin} doesn't answer`, details);
      return new Response(null, { status: 502 });
    }
  }
}

export const mapServerRoute = new MapServerRoute();

/** Throws for anything that isn't an address of the web. */
export function getWebOrigin(address: string): string {
  const url = URL.parse(address);
  if (!url || !/^https?:$/.test(url.protocol)) throw new TypeError(`"${address}" is no web server`);
  return url.origin;
}

/** Tokens may be bound to the page that has asked for them. As browsers do, this names only its origin. */
function getReferer(headers: Headers): Record<string, string> {
  const page = URL.parse(headers.get("referer") ?? "");
  return page ? { referer: `${page.origin}/` } : {};
}

function pick(headers: Headers, names: readonly string[]): Record<string, string> {
  return Object.fromEntries(names.map((name) => [name, headers.get(name) ?? ""]).filter(([, value]) => value !== ""));
}
