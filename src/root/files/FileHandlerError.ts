import { CorvaneError } from "#core/errors/CorvaneError.ts";

const messages = {
  "file-not-found-error": "File not found",
  "file-access-error": "File can't be accessed",
  "file-move-error": "File can't be moved",
  "file-checksum-mismatch-error": "Downloaded file has a wrong checksum",
  "file-transform-error": "File contents can't be converted",
  "file-invalid-data-error": "Only text can be written without a transform",
  "file-encryption-error": "File contents can't be encrypted or decrypted",
  "file-recover-error": "File contents are damaged beyond recovery",
};

export type FileHandlerErrorKind = keyof typeof messages;

/** What a failure is about; which members are there depends on its kind. */
export interface FileHandlerErrorDetails {
  readonly path?: string;
  readonly source?: string;
  readonly destination?: string;
  readonly expected?: string;
  readonly actual?: string;
  /** The type name of a value that can't be written. */
  readonly received?: string;
  readonly cause?: unknown;
}

/** A failed file operation, told apart by its `kind`. */
export class FileHandlerError extends Error {
  override readonly name = "FileHandlerError";
  readonly kind: FileHandlerErrorKind;
  readonly details: FileHandlerErrorDetails;

  constructor(kind: FileHandlerErrorKind, details: FileHandlerErrorDetails = {}) {
    super(describe(kind, details), { cause: details.cause });
    this.kind = kind;
    this.details = details;
  }

  /** Whether a caught value is such an error, and of this kind or one of these kinds when given. */
  static isError(
    error: unknown,
    kinds?: FileHandlerErrorKind | readonly FileHandlerErrorKind[],
  ): error is FileHandlerError {
    if (!(error instanceof FileHandlerError)) return false;
    return kinds === undefined || (typeof kinds === "string" ? error.kind === kinds : kinds.includes(error.kind));
  }
}

function describe(kind: FileHandlerErrorKind, { cause, ...details }: FileHandlerErrorDetails): string {
  const facts = Object.entries(details).map(([name, value]) => `${name} ${value}`);
  const reason = CorvaneError.getErrorMessage(cause);
  if (reason) facts.push(reason);
  return facts.length > 0 ? `${messages[kind]}: ${facts.join(", ")}` : messages[kind];
}
