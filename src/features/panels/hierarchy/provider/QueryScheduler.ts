/** Runs a few queries at once and has the others wait. Urgent ones go first. */
export class QueryScheduler {
  private readonly concurrency: number;
  private runningCount = 0;
  private readonly urgent: (() => void)[] = [];
  private readonly others: (() => void)[] = [];

  constructor(concurrency: number) {
    this.concurrency = concurrency;
  }

  async run<T>(query: () => Promise<T>, isUrgent: boolean): Promise<T> {
    if (this.runningCount < this.concurrency) this.runningCount++;
    else await new Promise<void>((start) => (isUrgent ? this.urgent : this.others).push(start));
    try {
      return await query();
    } finally {
      // The next one takes the place over.
      const startNext = this.urgent.shift() ?? this.others.shift();
      if (startNext) startNext();
      else this.runningCount--;
    }
  }
}
