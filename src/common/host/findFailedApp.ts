import { lumaroAppPath } from "./appFiles.ts";

const appAddress = new RegExp(`${lumaroAppPath}/([^/\\s]+)/`);

/** Returns the id of the app in whose code an error has come up; `undefined` for errors of the host. */
export function findFailedApp(error: unknown): string | undefined {
  const id = error instanceof Error ? error.stack?.match(appAddress)?.[1] : undefined;
  return id && decodeURIComponent(id);
}
