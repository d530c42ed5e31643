import { retryOnNetworkErrors } from "#clients/request/retryOnNetworkErrors.ts";

export interface HttpRequestOptions {
  readonly method?: string;
  /** With its type in front, as in "Bearer abc". */
  readonly accessToken?: string;
  readonly contentType?: string;
  readonly body?: string;
  /** Names the request in the log records of a client that retries. */
  readonly retryContextName?: string;
}

/** Sends requests to cloud services. Any HTTP status is an answer; only a network failure rejects. */
export interface HttpClient {
  request(url: string, options?: HttpRequestOptions): Promise<Response>;
}

/** How long a service may take to answer. */
const timeoutMs = 30_000;

/** The global `fetch` as a client. Where the network fails, it tries again what may come twice. */
export const fetchHttpClient: HttpClient = {
  request(url, { method = "GET", accessToken, contentType, body, retryContextName = "HttpClient" } = {}) {
    const headers = new Headers();
    if (accessToken) headers.set("Authorization", accessToken);
    if (contentType) headers.set("Content-Type", contentType);
    const send = () => fetch(url, { method, headers, body, signal: AbortSignal.timeout(timeoutMs) });
    return method === "POST" || method === "PATCH" ? send() : retryOnNetworkErrors(send, retryContextName);
  },
};
