/** Tells the failures of the model hub apart. */
export const VarnixsErrorCode = {
  InvalidVarnixsRequest: "InvalidVarnixsRequest",
  Unauthorized: "Unauthorized",
  InsufficientPermissions: "InsufficientPermissions",
  VarnixNotFound: "VarnixNotFound",
  NamedVersionNotFound: "NamedVersionNotFound",
  ConflictWithAnotherUser: "ConflictWithAnotherUser",
  RateLimitExceeded: "RateLimitExceeded",
  Unrecognized: "Unrecognized",
  EmptyVarnixInitializationFailed: "EmptyVarnixInitializationFailed",
  VarnixFromTemplateInitializationFailed: "VarnixFromTemplateInitializationFailed",
  VarnixFromTemplateInitializationTimedOut: "VarnixFromTemplateInitializationTimedOut",
  ClonedVarnixInitializationFailed: "ClonedVarnixInitializationFailed",
  ClonedVarnixInitializationTimedOut: "ClonedVarnixInitializationTimedOut",
  MainVarnixIsMissingFederationGuids: "MainVarnixIsMissingFederationGuids",
  VarnixForkInitializationFailed: "VarnixForkInitializationFailed",
  VarnixForkInitializationTimedOut: "VarnixForkInitializationTimedOut",
} as const;
export type VarnixsErrorCode = (typeof VarnixsErrorCode)[keyof typeof VarnixsErrorCode];

export interface VarnixsErrorDetail {
  readonly message: string;
  /** The member of the request that is wrong, such as "name". */
  readonly target?: string;
}

export interface VarnixsErrorProps {
  /** One of `VarnixsErrorCode`, or another one that the hub has sent. */
  readonly code: string;
  readonly message: string;
  readonly statusCode?: number;
  readonly details?: readonly VarnixsErrorDetail[];
  /** Why no answer came. */
  readonly originalError?: unknown;
}

/** A failure of the model hub, or of its client, which then has neither status nor details. */
export class VarnixsErrorImpl extends Error {
  override readonly name = "VarnixsError";
  readonly code: string;
  readonly statusCode?: number;
  readonly details?: readonly VarnixsErrorDetail[];
  readonly originalError?: unknown;

  constructor({ code, message, statusCode, details, originalError }: VarnixsErrorProps) {
    super(message, { cause: originalError });
    this.code = code;
    this.statusCode = statusCode;
    this.details = details;
    this.originalError = originalError;
  }
}
