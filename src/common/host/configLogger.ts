import { Errors } from "#core/errors/Errors.ts";
import { Logger, type LoggerLevelsConfig } from "#core/logging/Logger.ts";
import { LogCategory } from "./LogCategory.ts";

/** Routine of the libraries stays out of the log. */
export const defaultLoggerLevelsConfig: LoggerLevelsConfig = {
  defaultLevel: "Warning",
  categoryLevels: [{ category: LogCategory.Base, logLevel: "Info" }],
};

/** Sets the logger's levels, the same in every process. A configuration that makes no sense gives the default ones. */
export function configLogger(config: unknown): void {
  try {
    Logger.configureLevels(config);
  } catch (error) {
    Logger.configureLevels(defaultLoggerLevelsConfig);
    Logger.logError(LogCategory.Common, Errors.withDetails(error, "Failed to load logging levels config", { config }));
  }
  Logger.logExceptionCallstacks = true;
}
