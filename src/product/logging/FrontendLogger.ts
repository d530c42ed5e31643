import { configLogger } from "#common/host/configLogger.ts";
import { LogCategory } from "#common/host/LogCategory.ts";
import type { LoggingMetaData } from "#core/errors/LoggingMetaData.ts";
import { Logger, type LoggerLevelsConfig } from "#core/logging/Logger.ts";
import { LogLevel } from "#core/logging/LogLevel.ts";
import { LumaroIpcApp } from "#product/ipc/LumaroIpcApp.ts";

let isInitialized = false;

/** Sends the page's log records to the root, which writes them: the page itself has no log. */
export const FrontendLogger = {
  /** Later calls change nothing. */
  initialize(config: LoggerLevelsConfig = {}): void {
    if (isInitialized) return;
    const output =
      (level: LogLevel) =>
      (category: string, message: string, metadata?: LoggingMetaData): void =>
        FrontendLogger.logMessage(level, category, message, metadata);
    Logger.initialize(output(LogLevel.Error), output(LogLevel.Warning), output(LogLevel.Info), output(LogLevel.Trace));
    configLogger(config);
    isInitialized = true;
    const { minLevel, categoryFilter } = Logger;
    Logger.logTrace(LogCategory.Frontend, "Logger initialized", { minLevel, categoryFilter });
  },

  logMessage(level: LogLevel, category: string, message: string, metaData?: LoggingMetaData): void {
    const metadata = Logger.stringifyMetaData(metaData) || undefined;
    // Without the root there is no log any more, and soon no page.
    LumaroIpcApp.callRoot.logMessage({ level, category, message, metadata }).catch(() => {});
  },
};
