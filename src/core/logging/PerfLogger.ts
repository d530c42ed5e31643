import { CorvaneError } from "#core/errors/CorvaneError.ts";
import type { LoggingMetaData } from "#core/errors/LoggingMetaData.ts";
import { CorvaneLoggerCategory } from "./CorvaneLoggerCategory.ts";
import { Logger } from "./Logger.ts";
import { LogLevel } from "./LogLevel.ts";

/**
 * Logs the start of an operation, and its end with the time it took:
 * `using _perf = new PerfLogger("Load tiles");`
 */
export class PerfLogger implements Disposable {
  private readonly operation: string;
  private readonly metaData: LoggingMetaData;
  /** Absent when no start was logged; then no end is either. */
  private readonly startTime: number | undefined;

  constructor(operation: string, metaData?: LoggingMetaData) {
    this.operation = operation;
    this.metaData = metaData;
    if (!isEnabled()) return;
    Logger.logInfo(CorvaneLoggerCategory.Performance, `${operation},START`, metaData);
    this.startTime = performance.now();
  }

  logMessage(): void {
    const { startTime, metaData } = this;
    const endTime = performance.now();
    if (startTime === undefined || !isEnabled()) return;
    Logger.logInfo(CorvaneLoggerCategory.Performance, `${this.operation},END`, () => ({
      ...CorvaneError.getMetaData(metaData),
      TimeElapsed: endTime - startTime,
    }));
  }

  dispose(): void {
    this.logMessage();
  }

  [Symbol.dispose](): void {
    this.dispose();
  }
}

function isEnabled(): boolean {
  return Logger.isEnabled(CorvaneLoggerCategory.Performance, LogLevel.Info);
}
