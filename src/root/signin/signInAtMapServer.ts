/*
 * Sends a person through a map server's sign-in page and catches the answer on a loopback web
 * server. The page's own `state` ties the two together: it is registered before the browser opens
 * and removed however the wait ends.
 */
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { Logger } from "#core/logging/Logger.ts";
import { DesktopAuthorizationEvents } from "./AuthorizationState.ts";
import { LoopbackWebServer } from "./LoopbackWebServer.ts";
import { openBrowser } from "./openBrowser.ts";
import { signInLogCategory } from "./RefreshTokenStore.ts";
import { waitForResponse } from "./waitForResponse.ts";

/**
 * Shows the sign-in page of a server of maps in the person's browser. Resolves to the address at which the browser comes
 * back: it has the server's answer.
 */
export async function signInAtMapServer(page: string, show = openBrowser): Promise<string> {
  const url = URL.parse(page);
  const state = url?.searchParams.get("state");
  if (!url || !state || !/^https?:$/.test(url.protocol)) throw new TypeError("A sign-in page needs an address");
  const { authorizationState } = LoopbackWebServer;
  url.searchParams.set("redirect_uri", await LoopbackWebServer.start());
  const events = new DesktopAuthorizationEvents();
  authorizationState.addState(state, events);
  let answer: URL | undefined;
  try {
    // Listens before the browser opens, so that a quick answer isn't missed.
    const response = waitForResponse(events);
    // Not awaited: a browser that fails to open is only logged, and the wait goes on until its
    // time limit.
    show(url.href).catch((error: unknown) => {
      const details = { error: CorvaneError.getErrorMessage(error) };
      Logger.logWarning(signInLogCategory, "No browser could be opened for a map server", details);
    });
    answer = await response;
    return answer.href;
  } finally {
    authorizationState.removeState(state);
    // After a timeout `answer` is still undefined, which reports false, as does an answer without
    // a `code`.
    events.onAuthorizationResponseCompleted.raiseEvent(answer?.searchParams.has("code") ?? false);
    LoopbackWebServer.release();
  }
}
