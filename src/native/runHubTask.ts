import { checkVersionFile } from "./checkVersionFile.ts";
import { createFirstVersion } from "./createFirstVersion.ts";
import type { HubTask } from "./txn/changeThreads.ts";
import { compareVersion } from "./txn/compareVersion.ts";
import type { TouchedElements } from "./txn/findTouchedElements.ts";
import { tryChangeset } from "./txn/tryChangeset.ts";

/** Does one of the things that a hub does with model files, while nobody has the file open. A trial returns what is changed. */
export function runHubTask(path: string, task: HubTask): TouchedElements | undefined {
  if ("firstVersion" in task) createFirstVersion(path, task.firstVersion);
  else if ("version" in task) checkVersionFile(path, task.version);
  else if ("comparison" in task) compareVersion(path, task.comparison);
  else return tryChangeset(path, task.trial);
  return undefined;
}
