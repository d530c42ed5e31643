import { createHash } from "node:crypto";
import { lstatSync, mkdirSync } from "node:fs";
import { tmpdir, userInfo } from "node:os";
import { isAbsolute, join } from "node:path";
import { initializeLumaroDataDirs } from "./knownPaths.ts";

/**
 * Where the local socket of this name lies. The name is the user's own, and that of the data folder in use:
 * hosts that share no data don't meet.
 */
export function getSocketPath(name: string): string {
  const { baseLumaroDataDir } = initializeLumaroDataDirs();
  // Hashed, because a socket's path may have some 100 characters only, and a name any.
  const key = createHash("sha256").update(`${baseLumaroDataDir}\0${name}`).digest("hex").slice(0, 32);
  if (process.platform === "win32") return `\\\\.\\pipe\\lumaro-${key}`;
  const file = `lumaro-${key}.sock`;
  const path = join(getSocketFolder(tmpdir()), file);
  return Buffer.byteLength(path) > longestPath ? join(getSocketFolder("/tmp"), file) : path;
}

/** In bytes. Systems refuse longer ones, or cut them. */
const longestPath = process.platform === "linux" ? 107 : 103;

/** A folder that only this user can put a socket into, in `parent` if the session has none. */
function getSocketFolder(parent: string): string {
  const runtimeFolder = process.env.XDG_RUNTIME_DIR;
  if (process.platform === "linux" && runtimeFolder && isAbsolute(runtimeFolder) && isPrivate(runtimeFolder)) {
    return runtimeFolder;
  }
  const folder = join(parent, `lumaro-${userInfo().uid}`);
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  if (!isPrivate(folder)) throw new Error(`Folder ${folder} must belong to you and be closed to others (mode 700)`);
  return folder;
}

function isPrivate(folder: string): boolean {
  const status = lstatSync(folder, { throwIfNoEntry: false });
  return status?.isDirectory() === true && status.uid === userInfo().uid && (status.mode & 0o077) === 0;
}
