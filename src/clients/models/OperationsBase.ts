/*
 * Turns the calls of the operation classes into HTTP requests to the hub, and the answers into
 * JSON objects or errors. GET, POST and PATCH meet in one private method, which gets a token,
 * sends, parses the body and checks the status. Lists are read page by page: a page carries a
 * function that fetches the one after it by the link in the hub's answer. An instance keeps
 * nothing but its options, so calls don't depend on one another.
 */
import { extractCorvaneErrorBody } from "#clients/request/CorvaneRequestError.ts";
import type { RetryPolicy } from "#clients/request/RetryPolicy.ts";
import type { Send, SendOptions } from "#clients/request/Send.ts";
import { isRecord } from "#core/json/isRecord.ts";
import type { AuthorizationCallback } from "./AccessTokenAdapter.ts";
import type { EntityCollectionPage } from "./EntityListIterator.ts";
import type { VarnixsApiUrlFormatter } from "./VarnixsApiUrlFormatter.ts";
import { VarnixsErrorCode, type VarnixsErrorDetail, VarnixsErrorImpl } from "./VarnixsError.ts";

export const PreferReturn = { Minimal: "return=minimal", Representation: "return=representation" } as const;
export type PreferReturn = (typeof PreferReturn)[keyof typeof PreferReturn];

/** What all operations take. */
export interface AuthorizationParam {
  /** Called for each request. The signed-in user unless given. */
  readonly authorization?: AuthorizationCallback;
  readonly headers?: Readonly<Record<string, string>>;
}

export interface VarnixScopedOperationParams extends AuthorizationParam {
  readonly varnixId: string;
}

export interface OperationOptions {
  readonly send: Send;
  readonly urlFormatter: VarnixsApiUrlFormatter;
  readonly retryPolicy: RetryPolicy;
  /** The version in the media type of the answers, as in "daxel-platform.v2". */
  readonly version: string;
}

/** An answer's JSON document. */
export type ResponseBody = Readonly<Record<string, unknown>>;

/** Sends the requests of a group of operations. */
export class OperationsBase {
  protected readonly options: OperationOptions;

  constructor(options: OperationOptions) {
    this.options = options;
  }

  sendGetRequest(params: AuthorizationParam & { readonly url: string }): Promise<ResponseBody> {
    return this.request("GET", params);
  }

  sendPostRequest(params: AuthorizationParam & { readonly url: string; readonly body: object }): Promise<ResponseBody> {
    return this.request("POST", params);
  }

  sendPatchRequest(
    params: AuthorizationParam & { readonly url: string; readonly body: object },
  ): Promise<ResponseBody> {
    return this.request("PATCH", params);
  }

  /**
   * The accessor picks the records out of the body, as their property has another name in each
   * kind of list. It runs again for every further page.
   */
  async getEntityCollectionPage<T>(
    params: AuthorizationParam & {
      readonly url: string;
      readonly preferReturn?: PreferReturn;
      readonly entityCollectionAccessor: (body: ResponseBody) => readonly T[];
    },
  ): Promise<EntityCollectionPage<T>> {
    const { preferReturn, entityCollectionAccessor, ...request } = params;
    // The caller's headers come last, so a Prefer among them wins over preferReturn. Without
    // preferReturn the spread adds nothing.
    const headers = { ...(preferReturn && { Prefer: preferReturn }), ...request.headers };
    const body = await this.sendGetRequest({ ...request, headers });
    // Object() makes an empty object of undefined and null, so a missing _links or next gives
    // undefined here and not a TypeError.
    const next: unknown = Object(Object(body._links).next).href;
    const entities = entityCollectionAccessor(body);
    // The iterators stop at a page without next, so the key must be absent from the last one.
    if (typeof next !== "string" || next === "") return { entities };
    // The link is used as it came, with no query added. The rest of params is kept, and
    // authorization is called anew, so a long list can get a fresh token for each page.
    return { entities, next: () => this.getEntityCollectionPage({ ...params, url: next }) };
  }

  private async request(
    method: SendOptions["method"],
    { authorization, url, headers, body }: AuthorizationParam & { readonly url: string; readonly body?: object },
  ): Promise<ResponseBody> {
    const { send, retryPolicy, version } = this.options;
    // Without a callback no token is passed on. An error of the callback itself is thrown
    // unchanged, as the catch below covers only the sending.
    const { scheme, token } = (await authorization?.()) ?? {};
    const response = await send("api", url, {
      method,
      accessToken: token && `${scheme} ${token}`,
      accept: `application/vnd.corvane.${version}+json`,
      ...(body && { contentType: "application/json", body: JSON.stringify(body) }),
      headers,
      retryPolicy,
    }).catch((originalError: unknown) => {
      // No answer came, so this error has no statusCode.
      const message = originalError instanceof Error ? originalError.message : String(originalError);
      throw new VarnixsErrorImpl({ code: VarnixsErrorCode.Unrecognized, message, originalError });
    });
    // A body that is not JSON becomes undefined here. An error status with an HTML page thus still
    // yields an error with that status, and a success without JSON ends at the last throw.
    const answer: unknown = await response.json().catch(() => undefined);
    if (!response.ok) throw toVarnixsError(response, answer);
    if (isRecord(answer)) return answer;
    throw new VarnixsErrorImpl({
      code: VarnixsErrorCode.Unrecognized,
      message: "The model hub's answer is no JSON object",
      statusCode: response.status,
    });
  }
}

/** What a status says when the hub says no more. */
const codesByStatus = new Map<number, string>([
  [401, VarnixsErrorCode.Unauthorized],
  [403, VarnixsErrorCode.InsufficientPermissions],
  [404, VarnixsErrorCode.VarnixNotFound],
  [409, VarnixsErrorCode.ConflictWithAnotherUser],
  [422, VarnixsErrorCode.InvalidVarnixsRequest],
  [429, VarnixsErrorCode.RateLimitExceeded],
]);

/**
 * The hub's own code and message win over those made from the status. A 404 without a readable
 * body gives VarnixNotFound and "The model hub answered 404 Not Found"; a 500 is not in the table
 * and gives Unrecognized. The trim matters when statusText is empty.
 */
function toVarnixsError({ status, statusText }: Response, answer: unknown): VarnixsErrorImpl {
  const { code, message, details } = extractCorvaneErrorBody(answer) ?? {};
  return new VarnixsErrorImpl({
    code: code ?? codesByStatus.get(status) ?? VarnixsErrorCode.Unrecognized,
    message: message ?? `The model hub answered ${status} ${statusText}`.trim(),
    statusCode: status,
    details: Array.isArray(details) ? details.filter(isDetail) : undefined,
  });
}

/**
 * Entries without a text message are dropped one by one; the others stay.
 */
function isDetail(detail: unknown): detail is VarnixsErrorDetail {
  return isRecord(detail) && typeof detail.message === "string";
}
