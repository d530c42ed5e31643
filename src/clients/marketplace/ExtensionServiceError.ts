import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { CorvaneStatus } from "#core/errors/CorvaneStatus.ts";

export interface ExtensionServiceErrorProps {
  /** "networkError": no answer came. */
  readonly kind: "httpError" | "networkError";
  readonly status?: number;
  /** Sent with the request. */
  readonly correlationId: string;
  /** Below the address of the marketplace; of an upload, its whole address without what gives access. */
  readonly endpoint: string;
  /** Parsed, if it is JSON. */
  readonly responseBody?: unknown;
}

/** A request that the marketplace has refused or never answered. */
export class ExtensionServiceError extends CorvaneError {
  readonly kind: ExtensionServiceErrorProps["kind"];
  readonly status?: number;
  readonly correlationId: string;
  readonly endpoint: string;
  readonly responseBody?: unknown;

  constructor(message: string, props: ExtensionServiceErrorProps, cause?: unknown) {
    super(CorvaneStatus.ERROR, message, () => ({ ...props }));
    this.cause = cause;
    this.kind = props.kind;
    this.status = props.status;
    this.correlationId = props.correlationId;
    this.endpoint = props.endpoint;
    this.responseBody = props.responseBody;
  }
}

export function isExtensionServiceError(value: unknown): value is ExtensionServiceError {
  return value instanceof ExtensionServiceError;
}

export function createNetworkError(endpoint: string, correlationId: string, cause: unknown): ExtensionServiceError {
  return new ExtensionServiceError(
    `The marketplace didn't answer (${CorvaneError.getErrorMessage(cause)})`,
    { kind: "networkError", correlationId, endpoint },
    cause,
  );
}
