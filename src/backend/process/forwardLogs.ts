import { configLogger } from "#common/host/configLogger.ts";
import type { LoggingMetaData } from "#core/errors/LoggingMetaData.ts";
import { Logger, type LoggerLevelsConfig } from "#core/logging/Logger.ts";
import { LogLevel } from "#core/logging/LogLevel.ts";
import { callRoot } from "./rootConnection.ts";

/** Sends the log records of this process to the root, which writes them. */
export function forwardLogs(levels: LoggerLevelsConfig = {}): void {
  const output =
    (level: LogLevel) =>
    (category: string, message: string, metaData?: LoggingMetaData): void => {
      const metadata = Logger.stringifyMetaData(metaData) || undefined;
      // Without the root there is no log any more, and soon no process.
      callRoot.logMessage({ level, category, message, metadata }).catch(() => {});
    };
  Logger.initialize(output(LogLevel.Error), output(LogLevel.Warning), output(LogLevel.Info), output(LogLevel.Trace));
  configLogger(levels);
}
