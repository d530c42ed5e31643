import { CorvaneError } from "./CorvaneError.ts";
import { CorvaneStatus } from "./CorvaneStatus.ts";

export const Errors = {
  /** An error that says what failed, with the caught value as its cause and in its metadata. */
  withDetails(error: unknown, message: string, details?: object): CorvaneError {
    const status = CorvaneError.isError(error) ? error.errorNumber : CorvaneStatus.ERROR;
    const wrapped = new CorvaneError(status, message, () => ({ ...details, cause: CorvaneError.getErrorProps(error) }));
    wrapped.cause = error;
    return wrapped;
  },
} as const;
