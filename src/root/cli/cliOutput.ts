import { LogCategory } from "#common/host/LogCategory.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { Logger } from "#core/logging/Logger.ts";

/** Prints a line of a command. */
export function logCLIMessage(text: string, level?: "error"): void {
  if (level === "error") console.error(text);
  else console.log(text);
}

/** Prints why a command failed, and logs it: commands that run by themselves have no terminal. */
export function logCLIException(error: unknown): void {
  Logger.logError(LogCategory.Root, error);
  console.error(getPlainMessage(error));
}

/** What went wrong, in words for users: without the name of the error's class. */
export function getPlainMessage(error: unknown): string {
  return error instanceof Error && error.message ? error.message : CorvaneError.getErrorMessage(error);
}
