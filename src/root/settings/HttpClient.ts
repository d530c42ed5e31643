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

const timeoutMs = 30_000;

/** The global `fetch` as a client. It doesn't retry. */
export const fetchHttpClient: HttpClient = {
  request(url, { method, accessToken, contentType, body } = {}) {
    const headers = new Headers();
    if (accessToken) headers.set("Authorization", accessToken);
    if (contentType) headers.set("Content-Type", contentType);
    return fetch(url, { method, headers, body, signal: AbortSignal.timeout(timeoutMs) });
  },
};
