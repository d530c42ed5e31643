import { CorvaneError } from "#core/errors/CorvaneError.ts";

/** Prints a line of a command. */
export function logCLIMessage(text: string, level?: "error"): void {
  if (level === "error") console.error(text);
  else console.log(text);
}

/** Prints why a command failed. */
export function logCLIException(error: unknown): void {
  console.error(getPlainMessage(error));
}

/** What went wrong, in words for users: without the name of the error's class. */
export function getPlainMessage(error: unknown): string {
  return error instanceof Error && error.message ? error.message : CorvaneError.getErrorMessage(error);
}
