import { join } from "node:path";
import { isRecord } from "#core/json/isRecord.ts";
import { CacheHandler, type CacheUpdate } from "#root/files/CacheHandler.ts";
import { FileHandlerError } from "#root/files/FileHandlerError.ts";
import { JSONFileHandler } from "#root/files/JSONFileHandler.ts";
import { initializeLumaroDataDirs } from "#root/files/knownPaths.ts";

/** What all profiles share, in entries that their owners know. */
export type SharedState = Readonly<Record<string, unknown>>;

export const USER_PERMISSIONS_REFERENCE_NAME = "userPermissions";

/** How long a change waits for another process that writes to the file. */
const patienceMs = 10_000;

let file: CacheHandler<SharedState> | undefined;

/** The state as the file has it now; `undefined` when there is none. */
export async function readSharedState(): Promise<SharedState | undefined> {
  try {
    const state = await new JSONFileHandler(getPath()).read({ writeOnRecover: false });
    return isRecord(state) ? state : undefined;
  } catch (error) {
    if (FileHandlerError.isError(error, "file-not-found-error")) return undefined;
    throw error;
  }
}

/** Changes the state at once, whatever other processes change at the same time. */
export async function updateSharedState(update: CacheUpdate<SharedState>): Promise<void> {
  if (file?.path !== getPath()) {
    file = new CacheHandler(getPath(), { getDefaultValue: () => ({}), validate: isRecord, patienceMs });
  }
  file.pendingUpdates.push(update);
  if ((await file.flushCache()) === undefined) file.scheduleFlush();
}

/** The named members of an entry; none when the file holds something else there. */
export function getMembers(entry: unknown): Readonly<Record<string, unknown>> {
  return isRecord(entry) ? entry : {};
}

function getPath(): string {
  return join(initializeLumaroDataDirs().versionedLumaroBaseDataDir, "sharedState.json");
}
