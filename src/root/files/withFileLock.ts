import { mkdir } from "node:fs/promises";
import { dirname } from "node:path";
import { lock } from "proper-lockfile";

/** After this time a lock was left behind by a process that died. */
export const abandonedAfterMs = 20_000;
const pauseMs = 50;

export interface FileLockOptions {
  /** How long to wait for another process; a second unless given. */
  readonly patienceMs?: number;
  /** Called when another process has taken the lock over, or it can't be given back. What was done under it is done. */
  onLost(message: string, error: unknown): void;
}

/** Runs an action while no other process of the product does the same with this path. */
export async function withFileLock<T>(
  path: string,
  { patienceMs = 1000, onLost }: FileLockOptions,
  action: () => Promise<T>,
): Promise<T> {
  await mkdir(dirname(path), { recursive: true });
  const release = await takeLock(path, patienceMs, (error) => onLost("Lost the lock of the cache", error));
  try {
    return await action();
  } finally {
    await release().catch((error: unknown) => onLost("Failed to release the lock of the cache", error));
  }
}

/** Waits only for other processes: a full disk, or a folder that nobody may write to, fails at once. */
async function takeLock(path: string, patienceMs: number, onCompromised: (error: Error) => void) {
  for (let waitedMs = 0; ; waitedMs += pauseMs) {
    try {
      return await lock(path, { realpath: false, stale: abandonedAfterMs, onCompromised });
    } catch (error) {
      if (Object(error).code !== "ELOCKED" || waitedMs >= patienceMs) throw error;
    }
    await new Promise((resolve) => setTimeout(resolve, pauseMs));
  }
}
