/**
 * Runs operations one after the other, in the order in which they were asked for:
 *
 *     const transfers = new Turns();
 *     void transfers.run(() => pull());
 *     await transfers.run(() => push()); // begins when the pull is over, even if that failed
 */
export class Turns {
  private last: Promise<unknown> = Promise.resolve();

  /** Runs an operation after the ones before it. One that fails doesn't keep the next ones from running. */
  run<T>(operation: () => Promise<T>): Promise<T> {
    const result = this.last.then(operation);
    this.last = result.catch(() => {});
    return result;
  }
}
