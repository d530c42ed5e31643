import { once } from "node:events";
import { createServer, type IncomingMessage, type Server, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { createSignInPage, signInPageHeaders } from "#common/host/createSignInPage.ts";
import { RootLocalization } from "#root/localization/RootLocalization.ts";
import { AuthorizationState } from "./AuthorizationState.ts";
import { getLegalTexts, getPageLanguage } from "./signInTexts.ts";

/** A browser that comes late still gets the reason of a failure for so long. */
const lingerMs = 10 * 60_000;

let current: { readonly server: Server; readonly redirectUri: string } | undefined;
let end: NodeJS.Timeout | undefined;

/** Receives the browser that comes back from the identity provider, and shows how the sign-in went. */
export const LoopbackWebServer = {
  authorizationState: new AuthorizationState(),
  /** Where browsers come back to unless an attempt says otherwise. All attempts have one server. */
  redirectUris: ["http://127.0.0.1/signin-callback"] as readonly string[],

  /** Listens at the first of the addresses that is free, and returns it. Without a port, any will do. */
  async start(redirectUris?: readonly string[]): Promise<string> {
    clearTimeout(end);
    if (current) return current.redirectUri;
    let reason: unknown;
    const addresses = redirectUris ?? LoopbackWebServer.redirectUris;
    for (const address of addresses) {
      const url = URL.parse(address);
      if (url?.protocol !== "http:" || !/^(127\.0\.0\.1|localhost|\[::1\])$/.test(url.hostname)) continue;
      const server = createServer((request, response) => receive(request, response, url.pathname));
      try {
        const host = url.hostname === "[::1]" ? "::1" : "127.0.0.1";
        await once(server.listen(Number(url.port || 0), host), "listening");
        url.port = String((server.address() as AddressInfo).port);
        // Alone it keeps no process from ending.
        server.unref();
        current = { server, redirectUri: url.href };
        return current.redirectUri;
      } catch (error) {
        reason = error;
      }
    }
    throw new Error(`No browser can come back from the sign-in to ${addresses.join(" or ")}`, { cause: reason });
  },

  /** Call it when an attempt has ended. */
  release(): void {
    if (!LoopbackWebServer.authorizationState.isEmpty) return;
    clearTimeout(end);
    end = setTimeout(LoopbackWebServer.stop, lingerMs).unref();
  },

  stop(): void {
    clearTimeout(end);
    current?.server.close();
    current?.server.closeAllConnections();
    current = undefined;
  },
};

function receive(request: IncomingMessage, response: ServerResponse, path: string): void {
  const { redirectUri = "http://127.0.0.1" } = current ?? {};
  const url = URL.parse(request.url ?? "", redirectUri);
  const isRight = request.method === "GET" && url?.pathname === path && request.headers.host === url.host;
  if (!url || !isRight) {
    response.writeHead(404).end();
    return;
  }
  const events = LoopbackWebServer.authorizationState.getEvents(url.searchParams.get("state") ?? "");
  if (!events) {
    answer(response, 400, "tooLate");
    return;
  }
  events.onAuthorizationResponseCompleted.addOnce((isSignedIn) => {
    if (isSignedIn) answer(response, 200, "done");
    else answer(response, 400, url.searchParams.has("error") ? "refused" : "failed");
  });
  events.onAuthorizationResponse.raiseEvent(url);
}

/** The page has fixed texts: what the provider says may be markup. */
function answer(response: ServerResponse, status: number, result: "done" | "tooLate" | "refused" | "failed"): void {
  const translate = RootLocalization.safeTranslate;
  const isDone = result === "done";
  const page = createSignInPage({
    language: getPageLanguage(),
    title: translate(isDone ? "signIn.done.title" : "signIn.failed.title"),
    message: translate(isDone ? "signIn.done.message" : `signIn.failed.${result}`),
    outcome: isDone ? "done" : "failed",
    legalTexts: getLegalTexts(),
  });
  response.writeHead(status, { ...signInPageHeaders, connection: "close" }).end(page);
}
