import type { DesktopAuthorizationEvents } from "./AuthorizationState.ts";

/** How long people may take to sign in in the browser. */
const signInTimeoutMs = 10 * 60_000;

/** Resolves to the address at which the browser comes back. Rejects when the attempt is given up, or takes too long. */
export function waitForResponse(events: DesktopAuthorizationEvents, signal?: AbortSignal): Promise<URL> {
  const end = AbortSignal.any([AbortSignal.timeout(signInTimeoutMs), ...(signal ? [signal] : [])]);
  return new Promise((resolve, reject) => {
    events.onAuthorizationResponse.addOnce(resolve);
    end.addEventListener("abort", () => reject(end.reason), { once: true });
    if (end.aborted) reject(end.reason);
  });
}
