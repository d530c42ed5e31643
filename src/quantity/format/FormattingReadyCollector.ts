import { Logger } from "#core/logging/Logger.ts";
import { QuantityLoggerCategory } from "#quantity/QuantityLoggerCategory.ts";

/** Gathers the work that providers of formats and units have to finish before formatting is ready. */
export class FormattingReadyCollector {
  private readonly work: Promise<unknown>[] = [];

  /** Adds work that has begun already. */
  addPendingWork(work: Promise<unknown>): void {
    this.work.push(work);
  }

  /** Waits for all work, but no longer than this. Failures and a time-out are logged; the work goes on. */
  async awaitAll(timeoutMs = 20000): Promise<void> {
    const { length } = this.work;
    if (length === 0) return;
    const settled = Promise.allSettled(this.work).then((results) => {
      for (const result of results) if (result.status === "rejected") logFailure(result.reason);
    });
    const { promise: timedOut, resolve } = Promise.withResolvers<void>();
    const timer = setTimeout(() => {
      Logger.logWarning(
        QuantityLoggerCategory.Formatting,
        `FormattingReadyCollector: timed out after ${timeoutMs}ms waiting for ${length} provider(s). ` +
          "Proceeding with ready signal.",
      );
      resolve();
    }, timeoutMs);
    await Promise.race([settled, timedOut]);
    clearTimeout(timer);
  }
}

function logFailure(reason: unknown): void {
  Logger.logWarning(
    QuantityLoggerCategory.Formatting,
    "FormattingReadyCollector: a provider's async work rejected",
    () => ({ reason }),
  );
}
