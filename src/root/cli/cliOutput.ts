import { CorvaneError } from "#core/CorvaneError.ts";

/** Prints a line of a command. */
export function logCLIMessage(text: string, level?: "error"): void {
  if (level === "error") console.error(text);
  else console.log(text);
}

/** Prints why a command failed. */
export function logCLIException(error: unknown): void {
  console.error(CorvaneError.getErrorMessage(error));
}
