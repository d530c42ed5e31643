import { createHash } from "node:crypto";
import { lstatSync, mkdirSync } from "node:fs";
import { userInfo } from "node:os";
import { join } from "node:path";
import { isPackaged } from "./getLumaroVersion.ts";
import { initializeLumaroDataDirs } from "./knownPaths.ts";
import { makePrivateFolder } from "./makePrivateFolder.ts";

/**
 * Where the local socket of this name lies. The name is the user's own, and that of the data in use: hosts that share none
 * don't meet. It is the same in all sessions of the user, whatever their environment.
 */
export function getSocketPath(name: string): string {
  const { baseLumaroDataDir, versionedLumaroBaseDataDir } = initializeLumaroDataDirs();
  // The versions of an installed product share models.
  const folder = isPackaged() ? baseLumaroDataDir : versionedLumaroBaseDataDir;
  // Hashed, because a socket's path may have some 100 characters only, and a name any.
  const key = createHash("sha256").update(`${folder}\0${name}`).digest("hex").slice(0, 32);
  if (process.platform === "win32") return `\\\\.\\pipe\\lumaro-${key}`;
  return join(getSocketFolder(), `lumaro-${key}.sock`);
}

/** A folder that only this user can put a socket into. */
function getSocketFolder(): string {
  const { uid, homedir } = userInfo();
  const runtimeFolder = `/run/user/${uid}`;
  return isPrivate(runtimeFolder)
    ? runtimeFolder
    : choosePrivateFolder(`/tmp/lumaro-${uid}`, join(homedir, ".lumaro-sockets"));
}

/**
 * Returns the usual folder, or the other one when somebody else has made the usual one first. Once the other one exists, it is used
 * by all: hosts must meet, also when the usual one is free again.
 */
export function choosePrivateFolder(usual: string, other: string): string {
  if (isPrivate(other)) return other;
  try {
    mkdirSync(usual, { recursive: true, mode: 0o700 });
  } catch {
    // It is no folder.
  }
  return isPrivate(usual) ? usual : makePrivateFolder(other);
}

function isPrivate(folder: string): boolean {
  const status = lstatSync(folder, { throwIfNoEntry: false });
  return status?.isDirectory() === true && status.uid === userInfo().uid && (status.mode & 0o077) === 0;
}
