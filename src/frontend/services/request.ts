import { toBase64 } from "#common/ipc/binaryJson.ts";

export interface RequestOptions {
  readonly headers?: Readonly<Record<string, string>>;
  /** For basic authorization. */
  readonly auth?: { readonly user: string; readonly password: string };
  /** For the whole request with its retries, in milliseconds. None when absent or 0. */
  readonly timeout?: number;
  /** How often to ask again when there is no answer; 4 times unless given. */
  readonly retryCount?: number;
}

interface ResponseTypes {
  readonly arraybuffer: ArrayBuffer;
  readonly json: unknown;
  readonly text: string;
}

/** The server has answered, but not with what was asked for. */
export class HttpResponseError extends Error {
  readonly status: number;
  readonly responseText: string;

  constructor(status: number, responseText: string) {
    const body = responseText === "" ? "" : ` Response body: ${responseText}`;
    super(`HTTP response status code: ${status}.${body}`);
    this.name = "HttpResponseError";
    this.status = status;
    this.responseText = responseText;
  }
}

/**
 * Fetches something small from the web. Asks again when there is no answer, but not after an `HttpResponseError`. When
 * the time is over it fails with an "AbortError".
 */
export async function request<Type extends keyof ResponseTypes>(
  url: string,
  responseType: Type,
  { headers, auth, timeout, retryCount = 4 }: RequestOptions = {},
): Promise<ResponseTypes[Type]> {
  const allHeaders = new Headers(headers);
  if (auth) {
    const credentials = new TextEncoder().encode(`${auth.user}:${auth.password}`);
    allHeaders.set("authorization", `Basic ${toBase64(credentials)}`);
  }
  const controller = new AbortController();
  const timer = timeout ? setTimeout(() => controller.abort(), timeout) : undefined;
  try {
    const response = await fetchWithRetries(url, { headers: allHeaders, signal: controller.signal }, retryCount);
    if (!response.ok) throw new HttpResponseError(response.status, await response.text());
    const readers = {
      arraybuffer: () => response.arrayBuffer(),
      json: () => response.json() as Promise<unknown>,
      text: () => response.text(),
    } satisfies { [T in keyof ResponseTypes]: () => Promise<ResponseTypes[T]> };
    return (await readers[responseType]()) as ResponseTypes[Type];
  } finally {
    clearTimeout(timer);
  }
}

async function fetchWithRetries(url: string, init: RequestInit, retries: number): Promise<Response> {
  for (let remaining = retries; ; remaining--) {
    try {
      return await fetch(url, init);
    } catch (error) {
      if (init.signal?.aborted || remaining <= 0) throw error;
    }
  }
}
