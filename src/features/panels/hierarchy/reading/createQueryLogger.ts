import { Guid } from "#core/ids/Guid.ts";
import { Logger } from "#core/logging/Logger.ts";
import { HierarchyLoggerCategory } from "./hierarchyLoggerCategories.ts";

export interface QueryLogger {
  /** Call this for each row. */
  onStep(): void;
  onComplete(): void;
}

/** Logs how long a query takes, with a warning for slow ones. The thresholds are in milliseconds. */
export function createQueryLogger(
  query: string,
  firstStepWarningThreshold = 3000,
  allRowsWarningThreshold = 5000,
): QueryLogger {
  const id = Guid.createValue();
  const start = performance.now();
  let rowCount = 0;
  const report = (what: string, warningThreshold: number) => {
    const elapsed = performance.now() - start;
    const log = elapsed >= warningThreshold ? Logger.logWarning : Logger.logTrace;
    log(HierarchyLoggerCategory.Performance, `[${id}] ${what} after ${Math.round(elapsed)} ms`);
  };
  Logger.logTrace(HierarchyLoggerCategory.Queries, `[${id}] Executing: ${query}`);
  return {
    onStep() {
      if (rowCount++ === 0) report("First row", firstStepWarningThreshold);
    },
    onComplete() {
      report(`All ${rowCount} rows`, allRowsWarningThreshold);
    },
  };
}
