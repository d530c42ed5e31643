import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { AbandonedError } from "./AbandonedError.ts";

/** A promise of work that has yet to start, and that can be abandoned until then. */
export class PromiseWithAbandon<A extends unknown[], R> {
  private readonly run: (...args: A) => Promise<R>;
  private readonly args: A;
  private resolve: (result: R) => void = () => {};
  /** Rejects the promise with an `AbandonedError`, of the message given to `init` when it gets none. */
  abandon: (message?: string) => void = () => {};

  constructor(run: (...args: A) => Promise<R>, args: A) {
    this.run = run;
    this.args = args;
  }

  /** Makes the promise. Call it once, before `start`. */
  init(message: string): Promise<R> {
    const { promise, resolve, reject } = Promise.withResolvers<R>();
    this.resolve = resolve;
    this.abandon = (reason = message) => reject(new AbandonedError(reason));
    return promise;
  }

  /** Runs the work and settles the promise. The message of a failure becomes that of an `AbandonedError`. */
  async start(): Promise<void> {
    try {
      this.resolve(await this.run(...this.args));
    } catch (error) {
      this.abandon(CorvaneError.getErrorMessage(error));
    }
  }
}
