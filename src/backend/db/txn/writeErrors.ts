import { VarnixError } from "#common/VarnixError.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { CorvaneStatus } from "#core/errors/CorvaneStatus.ts";

type Explain = (message: string) => string;

/** A copy of an error with a longer message. Its number and identity stay the same. */
export function extendError(error: unknown, explain: Explain, metadata: object): unknown {
  if (!(error instanceof Error)) return error;
  return Object.assign(error, { message: explain(error.message), getMetaData: () => metadata });
}

/** Runs an operation. When it fails, a new error has the old one as its cause, and the same number. */
export function wrapError<T>(operation: () => T, explain: Explain, metadata?: object): T {
  try {
    return operation();
  } catch (cause) {
    const errorNumber = CorvaneError.isError(cause) ? cause.errorNumber : CorvaneStatus.ERROR;
    const message = cause instanceof Error ? cause.message : String(cause);
    throw Object.assign(new VarnixError(errorNumber, explain(message), metadata), { cause });
  }
}
