import { PromiseWithAbandon } from "./PromiseWithAbandon.ts";

/**
 * Runs one request of an action at a time, and keeps only the latest of those that came meanwhile:
 * the older ones reject with an `AbandonedError`, as do those that fail.
 *
 *     const search = new OneAtATimeAction(findElements);
 *     input.oninput = () => search.request(input.value).then(show, () => {});
 *     // Somebody types "br" and "bri" while "b" is searched: "bri" comes next, and "br" never.
 */
export class OneAtATimeAction<A extends unknown[], R> {
  /** The message of abandoned requests. */
  readonly msg: string;
  private readonly run: (...args: A) => Promise<R>;
  private active: PromiseWithAbandon<A, R> | undefined;
  private pending: PromiseWithAbandon<A, R> | undefined;

  constructor(run: (...args: A) => Promise<R>, msg = "abandoned") {
    this.run = run;
    this.msg = msg;
  }

  async request(...args: A): Promise<R> {
    const entry = new PromiseWithAbandon(this.run, args);
    const promise = entry.init(this.msg);
    if (this.active) {
      this.pending?.abandon();
      this.pending = entry;
    } else {
      this.active = entry;
      void entry.start();
    }
    try {
      return await promise;
    } finally {
      if (this.active === entry) {
        this.active = this.pending;
        this.pending = undefined;
        void this.active?.start();
      }
    }
  }
}
