import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";

/** Runs asynchronous work, one piece after the other. A piece that fails doesn't stop those behind it. */
export class WorkQueue {
  private controller = new AbortController();
  private last: Promise<void> = Promise.resolve();

  /** Done when all work so far is. */
  get settled(): Promise<void> {
    return this.last;
  }

  /** The signal says when nobody wants the outcome any more. */
  add(work: (signal: AbortSignal) => Promise<void>): Promise<void> {
    const { signal } = this.controller;
    this.last = this.last.then(() => (signal.aborted ? undefined : work(signal))).catch(UnexpectedErrors.handle);
    return this.last;
  }

  /** Gives up all work that isn't done. What is added from now on doesn't wait for it. */
  cancel(): void {
    this.controller.abort();
    this.controller = new AbortController();
    this.last = Promise.resolve();
  }
}
