import type { ServiceAddresses } from "#common/host/ServiceAddresses.ts";
import type { RetryPolicy } from "./RetryPolicy.ts";

/** The services that clients send requests to, by the names of their addresses. */
export type ServiceName = keyof Pick<
  ServiceAddresses,
  "api" | "marketplace" | "settings" | "provisionApiUrl" | "mapService" | "crs"
>;

export interface SendOptions {
  /** "GET" unless given. */
  readonly method?: "GET" | "HEAD" | "POST" | "PUT" | "PATCH" | "DELETE";
  /** The media type of the answer. */
  readonly accept?: string;
  readonly contentType?: string;
  readonly headers?: Readonly<Record<string, string>>;
  readonly body?: string | Blob;
  /** With its type in front, as in "Bearer abc". That of the signed-in user unless given. */
  readonly accessToken?: string;
  /** For GET, HEAD and PUT. What others have done may stay done although the answer got lost: they are sent once. */
  readonly retryPolicy?: RetryPolicy;
  readonly signal?: AbortSignal;
}

/**
 * Sends a request to a cloud service with the token of the signed-in user. `path` follows the service's address; a
 * full address, such as the link to a next page, has to be one of a known service. Resolves with the answer whatever
 * its status is. Rejects with a `NoAccessTokenError` when nobody is signed in, and when no answer comes.
 */
export type Send = (service: ServiceName, path: string, options?: SendOptions) => Promise<Response>;
