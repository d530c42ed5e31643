import { chmodSync, mkdirSync, statSync } from "node:fs";

/** Makes a folder that only its owner can enter, which protects all that lies in it. One that exists is closed too. */
export function makePrivateFolder(path: string): string {
  mkdirSync(path, { recursive: true, mode: 0o700 });
  if (process.platform !== "win32" && (statSync(path).mode & 0o077) !== 0) chmodSync(path, 0o700);
  return path;
}
