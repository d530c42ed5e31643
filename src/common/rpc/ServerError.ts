import { VarnixError } from "#common/VarnixError.ts";
import { CorvaneStatus } from "#core/errors/CorvaneStatus.ts";

/** The other end can't be reached, or answered what makes no sense. */
export class ServerError extends VarnixError {}

export class ServerTimeoutError extends ServerError {
  constructor(message: string) {
    super(CorvaneStatus.ERROR, message);
  }
}
