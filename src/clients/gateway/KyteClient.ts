import { Logger } from "#core/logging/Logger.ts";
import { EntoJsonTypeMap } from "./EntoJsonTypeMap.ts";
import { KyteError } from "./KyteError.ts";

const logCategory = "DaxelLumaro.KyteClient";
/** How often a request is tried, and how long it waits before the second time. */
const attempts = 3;
const waitInMs = 500;

/** In milliseconds. */
export interface RequestTimeout {
  /** For the first part of the answer to arrive. */
  readonly response?: number;
  /** For the whole request. */
  readonly deadline?: number;
}

/** What callers can change of a request. */
export interface HttpRequestOptions {
  /** These headers replace others of the same name. */
  readonly headers?: Readonly<Record<string, string>>;
  readonly timeout?: RequestTimeout;
}

export interface KyteRequestOptions {
  readonly method: "DELETE";
  readonly headers: Readonly<Record<string, string>>;
  readonly body?: string;
  readonly timeout: Required<RequestTimeout>;
}

/** What a query of the gateway asks for. */
export interface RequestQueryOptions {
  readonly $filter?: string;
  readonly $orderby?: string;
  readonly $select?: string;
  readonly $skip?: number;
  readonly $top?: number;
}

export const defaultTimeout: Required<RequestTimeout> = { response: 20_000, deadline: 60_000 };

/** The base of clients of the web-service gateway, which has Ento instances of repositories at versioned addresses. */
export abstract class KyteClient {
  readonly apiVersion: string;
  private baseUrl: Promise<string> | undefined;

  constructor(apiVersion: string) {
    this.apiVersion = apiVersion;
  }

  /** The address of the service, without a slash at its end. It is asked for once. */
  protected abstract findServiceUrl(): Promise<string>;

  async getUrl(excludeApiVersion = false): Promise<string> {
    this.baseUrl ??= this.findServiceUrl();
    const url = await this.baseUrl;
    return excludeApiVersion ? url : `${url}/${this.apiVersion}`;
  }

  /** Deletes one instance. `relativeUrlPath` begins with a slash. */
  protected async deleteInstance(
    accessToken: string,
    relativeUrlPath: string,
    typedInstance?: object,
    requestOptions?: object,
    httpRequestOptions?: HttpRequestOptions,
  ): Promise<void> {
    const instance = typedInstance && EntoJsonTypeMap.toJson("kyte", typedInstance);
    const body = JSON.stringify({ instance, requestOptions });
    await this.send(accessToken, relativeUrlPath, body, httpRequestOptions);
  }

  protected async delete(
    accessToken: string,
    relativeUrlPath: string,
    httpRequestOptions?: HttpRequestOptions,
  ): Promise<void> {
    await this.send(accessToken, relativeUrlPath, undefined, httpRequestOptions);
  }

  private async send(
    accessToken: string,
    relativeUrlPath: string,
    body: string | undefined,
    httpRequestOptions: HttpRequestOptions | undefined,
  ): Promise<void> {
    const url = (await this.getUrl()) + relativeUrlPath;
    Logger.logInfo(logCategory, "Sending DELETE request", { url });
    const headers = { authorization: accessToken, ...(body && { "content-type": "application/json" }) };
    const request = { method: "DELETE", headers, body, timeout: defaultTimeout } as const;
    await sendWithRetries(url, applyUserConfiguredHttpRequestOptions(request, httpRequestOptions));
    Logger.logTrace(logCategory, "Successful DELETE request", { url });
  }
}

/** The text of a query, without what is absent, empty or zero. */
export function getQueryRequestBody(options: RequestQueryOptions): string {
  const names = ["$filter", "$orderby", "$select", "$skip", "$top"] as const;
  return names.flatMap((name) => (options[name] ? `${name}=${options[name]}` : [])).join("&");
}

/** Returns a request as its caller wants it. */
export function applyUserConfiguredHttpRequestOptions(
  request: KyteRequestOptions,
  { headers, timeout }: HttpRequestOptions = {},
): KyteRequestOptions {
  return {
    ...request,
    headers: { ...request.headers, ...headers },
    timeout: applyUserConfiguredTimeout(request.timeout, timeout),
  };
}

/** Returns the time limits of a request. If only `response` is given, the rest of the answer has as much time as usual. */
export function applyUserConfiguredTimeout(
  timeout: Required<RequestTimeout>,
  { response, deadline }: RequestTimeout = {},
): Required<RequestTimeout> {
  const overhead = defaultTimeout.deadline - defaultTimeout.response;
  return {
    response: response ?? timeout.response,
    deadline: deadline ?? (response === undefined ? timeout.deadline : response + overhead),
  };
}

async function sendWithRetries(url: string, request: KyteRequestOptions): Promise<void> {
  for (let attempt = 1; ; attempt++) {
    try {
      return await sendOnce(url, request);
    } catch (error) {
      if (attempt === attempts || !KyteError.shouldRetry(error)) throw error;
      await new Promise((resolve) => setTimeout(resolve, waitInMs * attempt));
    }
  }
}

async function sendOnce(url: string, { timeout, ...request }: KyteRequestOptions): Promise<void> {
  const late = new AbortController();
  const timer = setTimeout(() => late.abort(new Error("The gateway doesn't answer")), timeout.response);
  const signal = AbortSignal.any([late.signal, AbortSignal.timeout(timeout.deadline)]);
  try {
    // The token is for this service alone.
    const response = await fetch(url, { ...request, redirect: "error", signal });
    clearTimeout(timer);
    if (!response.ok) throw await KyteError.parse(response);
    await response.body?.cancel();
  } finally {
    clearTimeout(timer);
  }
}
