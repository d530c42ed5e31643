import { networkInterfaces } from "node:os";

type Fetch = (url: string, init?: RequestInit) => Promise<Response>;

/** Sites of two organisations that keep the web running: either of them may be down, hardly both. */
export const internetTestUrls = ["https://www.iana.org/", "https://www.w3.org/"];

/** How long one attempt to reach the internet may take. */
const timeoutMs = 5000;

const gatewayErrors: readonly number[] = [502, 503, 504];

/**
 * Whether a request gets an answer from the internet, whatever it is. Each attempt asks the next of the sites.
 * `fetch` should follow proxies: behind one there may be no other way out.
 */
export async function isInternetConnected(
  attempts: number,
  fetch: Fetch = globalThis.fetch,
  urls: readonly string[] = internetTestUrls,
): Promise<boolean> {
  const addresses = Object.values(networkInterfaces()).flat();
  if (addresses.every((address) => address?.internal)) return false;
  return getsAnswer(attempts, fetch, urls, () => true);
}

/**
 * Whether the cloud services answer at `api`. The request has no token, so they refuse it: a page comes from somebody else,
 * such as the network of a hotel, and some errors from a gateway that doesn't reach them.
 */
export function areServicesReachable(api: string, attempts: number, fetch: Fetch = globalThis.fetch): Promise<boolean> {
  const isService = ({ ok, status, headers }: Response) =>
    !gatewayErrors.includes(status) && !(ok && headers.get("content-type")?.startsWith("text/html"));
  return getsAnswer(attempts, fetch, [`${api}/daxels`], isService);
}

async function getsAnswer(
  attempts: number,
  fetch: Fetch,
  urls: readonly string[],
  isExpected: (response: Response) => boolean,
): Promise<boolean> {
  for (let attempt = 0; attempt < attempts; attempt++) {
    try {
      const signal = AbortSignal.timeout(timeoutMs);
      const response = await fetch(urls[attempt % urls.length], { method: "HEAD", redirect: "manual", signal });
      await response.body?.cancel();
      // This response is that of a proxy that demands a login.
      if (response.status !== 407 && isExpected(response)) return true;
    } catch {
      // No answer: the next attempt decides.
    }
  }
  return false;
}
