import { mkdirSync, readdirSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";

/** The start of the name of a run's folder, before the id of its process. */
const prefix = "lumaro-tests-";

/** Gives a run of tests a folder for all its temporary files. It goes at the end, or at the next run if the tests are killed. */
export default function provideTempFolder(): () => void {
  const place = tmpdir();
  for (const name of readdirSync(place))
    if (name.startsWith(prefix) && !isRunning(Number(name.slice(prefix.length)))) removeLeft(join(place, name));
  const folder = join(place, `${prefix}${process.pid}`);
  mkdirSync(folder, { recursive: true });
  // The processes of the tests inherit it.
  process.env.TMPDIR = folder;
  return () => remove(folder);
}

function isRunning(processId: number): boolean {
  try {
    return process.kill(processId, 0);
  } catch (error) {
    // Somebody else's.
    return error instanceof Error && "code" in error && error.code === "EPERM";
  }
}

/** Removes the folder of a run that was killed. One of somebody else is left to them. */
function removeLeft(folder: string): void {
  try {
    remove(folder);
  } catch (error) {
    if (!(error instanceof Error && "code" in error && /^(EACCES|EPERM)$/.test(String(error.code)))) throw error;
  }
}

function remove(folder: string): void {
  rmSync(folder, { recursive: true, force: true, maxRetries: 3 });
}
