import type { ServiceAddresses } from "#common/host/ServiceAddresses.ts";
import { Logger } from "#core/logging/Logger.ts";
import { parseRetryAfter } from "#core/time/parseRetryAfter.ts";
import { buildHeaders } from "./buildHeaders.ts";
import { NoAccessTokenError } from "./CorvaneRequestError.ts";
import { HttpClientRetryPolicy } from "./RetryPolicy.ts";
import { getErrorStrings, isCertificateError, requestLogCategory } from "./retryOnNetworkErrors.ts";
import type { Send } from "./Send.ts";

export interface SendProps {
  readonly addresses: ServiceAddresses;
  /**
   * Returns the token with its type in front; "" when nobody is signed in. `refused` is one that a service doesn't take any
   * more.
   */
  getAccessToken(refused?: string): Promise<string>;
}

/** How long a cloud service may take to answer. */
const timeoutMs = 60_000;
/** Lists and records are there sooner: a connection that is silent for so long is dead. */
const silenceMs = 20_000;
/** People don't wait longer for a service that wants to be left alone. */
const longestPauseMs = 30_000;
const repeatable: readonly string[] = ["GET", "HEAD", "PUT"];
const defaultPolicy = new HttpClientRetryPolicy();

/** Makes the function through which all clients of a process ask the cloud services. */
export function createSend({ addresses, getAccessToken }: SendProps): Send {
  return async (service, path, options = {}) => {
    let url = resolveAddress(addresses, /^https?:/i.test(path) ? path : addresses[service] + path);
    let accessToken = options.accessToken ?? (await getAccessToken());
    if (!accessToken) throw new NoAccessTokenError();
    const { method = "GET", body, signal, retryPolicy = defaultPolicy } = options;

    let mayRenew = options.accessToken === undefined;
    let mayMove = true;
    for (let retriesInvoked = 0; ; retriesInvoked++) {
      const attempt = await sendOnce(url, {
        method,
        headers: buildHeaders({ ...options, accessToken }),
        body,
        signal: AbortSignal.any([AbortSignal.timeout(timeoutMs), ...(signal ? [signal] : [])]),
      });
      if ("response" in attempt && attempt.response.redirected) {
        const target = resolveAddress(addresses, attempt.response.url);
        // On the way to another service the request loses its token.
        if (mayMove && attempt.response.status === 401 && target.origin !== url.origin) {
          mayMove = false;
          url = target;
          void attempt.response.body?.cancel();
          continue;
        }
      }
      if (mayRenew && "response" in attempt && attempt.response.status === 401) {
        mayRenew = false;
        const renewed = await getAccessToken(accessToken);
        if (renewed && renewed !== accessToken) {
          accessToken = renewed;
          void attempt.response.body?.cancel();
          continue;
        }
      }
      const error = "error" in attempt ? attempt.error : attempt.response.ok ? undefined : attempt;
      const { status, headers } = "response" in attempt ? attempt.response : {};
      const pause = parseRetryAfter(headers?.get("retry-after")) ?? 0;
      // Another connection may do better than one that has died, but people don't wait for a third one.
      const isSilent = Object(error).name === "TimeoutError" && retriesInvoked > 0;
      const isFinal = retriesInvoked >= retryPolicy.maxRetries || isSilent || pause > longestPauseMs || signal?.aborted;
      // With 429 the service says that it has done nothing, whatever was asked for.
      const mayRepeat = () => status === 429 || (repeatable.includes(method) && retryPolicy.shouldRetry({ error }));
      if (error !== undefined && !isFinal && !isCertificateError(error) && mayRepeat()) {
        const wait = Math.max(pause, retryPolicy.getSleepDurationInMs({ retriesInvoked }));
        const reason = "error" in attempt ? getErrorStrings(error) : `status ${attempt.response.status}`;
        Logger.logInfo(requestLogCategory, `${method} ${url.pathname} is repeated in ${wait} ms`, { reason });
        if ("response" in attempt) void attempt.response.body?.cancel();
        await new Promise((resolve) => {
          setTimeout(resolve, wait);
          signal?.addEventListener("abort", resolve, { once: true });
        });
        continue;
      }
      if ("error" in attempt) throw attempt.error;
      return attempt.response;
    }
  };
}

/** The address as a URL. Throws unless it belongs to a known service: to no other may tokens go. */
export function resolveAddress(addresses: ServiceAddresses, address: string): URL {
  const url = new URL(address);
  const { api, hub, containers, marketplace, settings, provisionApiUrl, mapService, crs } = addresses;
  const known = [api, hub, containers, marketplace, settings, provisionApiUrl, mapService, crs];
  if (known.some((service) => new URL(service).origin === url.origin)) return url;
  throw new Error(`${url.origin} is none of the known services`);
}

async function sendOnce(url: URL, init: RequestInit): Promise<{ response: Response } | { error: unknown }> {
  try {
    if (init.method !== "GET") return { response: await fetch(url, init) };
    const silence = new AbortController();
    const timer = setTimeout(() => silence.abort(new DOMException("The request timed out", "TimeoutError")), silenceMs);
    const signal = AbortSignal.any([silence.signal, ...(init.signal ? [init.signal] : [])]);
    const response = await fetch(url, { ...init, signal }).finally(() => clearTimeout(timer));
    // The connection may break off in the middle of an answer.
    await response.clone().arrayBuffer();
    return { response };
  } catch (error) {
    return { error };
  }
}
