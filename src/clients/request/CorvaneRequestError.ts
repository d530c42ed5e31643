import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { CorvaneStatus } from "#core/errors/CorvaneStatus.ts";

/** Names a request in the logs of both sides. */
export const CorrelationIdHttpHeader = "x-correlation-id";

/** What a service says about a failure. */
export interface CorvaneErrorBody {
  readonly code?: string;
  readonly message?: string;
  readonly details?: unknown;
}

export interface RequestErrorProps {
  readonly message: string;
  /** None when no answer came. */
  readonly response?: Pick<Response, "url" | "status" | "statusText" | "headers">;
  readonly cause?: unknown;
  readonly errorBody?: CorvaneErrorBody;
  /** Names the request unless the answer does. */
  readonly traceId?: string;
}

/** A request that a service has refused or never answered. */
export class CorvaneRequestError extends CorvaneError {
  readonly status?: number;
  readonly statusText?: string;
  readonly url?: string;
  readonly correlationId?: string;
  readonly errorBody?: CorvaneErrorBody;

  constructor({ message, response, cause, errorBody, traceId }: RequestErrorProps) {
    const correlationId = response?.headers.get(CorrelationIdHttpHeader) ?? traceId;
    const address = response && withoutQuery(response.url);
    super(CorvaneStatus.ERROR, message, () => ({
      ...(cause !== undefined && { cause: cause instanceof Error ? cause.message : String(cause) }),
      ...(response && {
        url: address,
        status: response.status,
        statusText: response.statusText,
        [CorrelationIdHttpHeader]: correlationId,
      }),
      ...errorBody,
    }));
    this.cause = cause;
    this.status = response?.status;
    this.statusText = response?.statusText;
    this.url = address;
    this.correlationId = correlationId;
    this.errorBody = errorBody;
  }
}

/** Whether a service says that something isn't there, or that the user may not know of it. */
export function isNotFound(error: unknown): boolean {
  return error instanceof CorvaneRequestError && error.status === 404;
}

/** Nobody is signed in: a request that needs an access token wasn't sent. */
export class NoAccessTokenError extends CorvaneError {
  constructor() {
    super(CorvaneStatus.ERROR, "No access token: sign in first");
  }
}

/** The service doesn't take the access token. */
export class NotAuthorizedError extends CorvaneError {
  constructor() {
    super(CorvaneStatus.ERROR, "The service doesn't accept the access token: sign in again");
  }
}

/** Finds the error in the body of an answer; `undefined` when it has none. */
export function extractCorvaneErrorBody(body: unknown): CorvaneErrorBody | undefined {
  const { error } = Object(body);
  if (typeof error !== "object" || error === null) return undefined;
  const { code, message, details } = error;
  if (typeof code !== "string" && typeof message !== "string") return undefined;
  return {
    code: typeof code === "string" ? code : undefined,
    message: typeof message === "string" ? message : undefined,
    details,
  };
}

/** Signed addresses give access, so they stay out of the log. */
function withoutQuery(url: string): string {
  return url.replace(/[?#].*$/s, "");
}
