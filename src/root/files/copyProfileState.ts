import { cpSync, existsSync, renameSync, rmSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import { findEarlierData, initializeLumaroDataDirs } from "./knownPaths.ts";

/** What all profiles share: preferences, permissions, recent models, and the token of who has signed in. */
const ofAllProfiles = ["preferences", "sharedState.json", "varnixCache.json", "safeStorage.key", "tokenStore"];
/** What pages have stored, and the place of the window. The rest is the browser's own. */
const ofOneProfile = ["Default/Local Storage", "Default/IndexedDB", "window.json"];

/**
 * Gives a profile that a new major version starts for the first time what people have set in the one before, which keeps its
 * own. Call it under the profile's lock: the earlier version must not write meanwhile. If it fails, the next call starts
 * again.
 */
export function copyProfileState(folder: string): void {
  if (existsSync(folder)) return;
  // Once a profile is there, a missing file is one that people have removed, as by signing out.
  if (!existsSync(dirname(folder)))
    copyEarlier(ofAllProfiles, "", initializeLumaroDataDirs().versionedLumaroBaseDataDir);
  const unfinished = `${folder}.unfinished`;
  try {
    copyEarlier(ofOneProfile, join(basename(dirname(folder)), basename(folder)), unfinished);
    if (existsSync(unfinished)) renameSync(unfinished, folder);
  } finally {
    rmSync(unfinished, { recursive: true, force: true });
  }
}

function copyEarlier(names: readonly string[], folder: string, target: string): void {
  const earlier = findEarlierData(folder);
  for (const name of names) {
    const path = earlier && join(earlier, name);
    if (path && existsSync(path)) cpSync(path, join(target, name), { recursive: true });
  }
}
