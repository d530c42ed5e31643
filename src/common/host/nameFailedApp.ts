import { lumaroAppPath } from "./appFiles.ts";

const appAddress = new RegExp(`${lumaroAppPath}/([^/\\s]+)/`);

/** Returns the message of an error. It begins with the id of the app in whose code that has come up, if it was one. */
export function nameFailedApp(error: unknown, message: string): string {
  const id = findFailedApp(error);
  return id ? `${id}: ${message}` : message;
}

/** The id of the app in whose code an error has come up, if it was one. */
export function findFailedApp(error: unknown): string | undefined {
  const id = error instanceof Error ? error.stack?.match(appAddress)?.[1] : undefined;
  return id && decodeURIComponent(id);
}
