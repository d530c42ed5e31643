export interface YieldManagerOptions {
  readonly iterationsBeforeYield: number;
}

const defaults: YieldManagerOptions = { iterationsBeforeYield: 1000 };

/** Lets a long loop give the event loop a turn now and then: `await yieldManager.allowYield()` in every iteration. */
export class YieldManager {
  readonly options: YieldManagerOptions;
  private counter = 0;

  constructor(options: Partial<YieldManagerOptions> = {}) {
    this.options = { ...defaults, ...options };
  }

  async allowYield(): Promise<void> {
    this.counter = (this.counter + 1) % this.options.iterationsBeforeYield;
    if (this.counter === 0) await this.actualYield();
  }

  actualYield(): Promise<void> {
    return new Promise((resolve) => setTimeout(resolve, 0));
  }
}
