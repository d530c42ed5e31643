import { LogCategory } from "#common/host/LogCategory.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { Logger } from "#core/logging/Logger.ts";

/** Logs an error, and returns what people should read of it. */
export function reportFailure(error: unknown): string {
  Logger.logError(LogCategory.Frontend, error);
  return describeFailure(error);
}

/** Returns what happened, without the name of the error. */
export function describeFailure(error: unknown): string {
  return (error instanceof Error && error.message) || CorvaneError.getErrorMessage(error);
}
