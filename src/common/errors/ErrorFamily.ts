import { DaxelError } from "#core/errors/DaxelError.ts";

interface ErrorDetails {
  readonly message: string;
  /** The error that led to this one. */
  readonly cause?: unknown;
  /** For the log. */
  readonly [detail: string]: unknown;
}

/** Errors about one thing. Their keys, fixed texts, say what is wrong. */
export class ErrorFamily<Key extends string> {
  readonly scope: string;

  constructor(scope: string) {
    this.scope = scope;
  }

  create(key: Key, { message, cause, ...metadata }: ErrorDetails): DaxelError {
    const error = new DaxelError({ daxelErrorId: { scope: this.scope, key }, message, metadata });
    return cause === undefined ? error : Object.assign(error, { cause });
  }

  throwError(key: Key, details: ErrorDetails): never {
    throw this.create(key, details);
  }

  isError(error: unknown, key?: Key): boolean {
    return DaxelError.isError(error, this.scope, key);
  }
}
