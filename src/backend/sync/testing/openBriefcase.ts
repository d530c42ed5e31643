import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { hostState } from "#backend/state/hostState.ts";
import { BriefcaseDb } from "#backend/sync/BriefcaseDb.ts";
import { BriefcaseManager } from "#backend/sync/BriefcaseManager.ts";
import type { GuidString } from "#core/ids/Guid.ts";

/** Opens the briefcase of a shared model in a profile, which has a folder of its own. */
export async function openBriefcase(folder: string, varnixId: GuidString, profile: string): Promise<BriefcaseDb> {
  hostState.profileDir = join(folder, profile);
  mkdirSync(hostState.profileDir, { recursive: true });
  const { fileName } = await BriefcaseManager.downloadBriefcase({ varnixId, alias: profile });
  const db = BriefcaseDb.open(fileName);
  await db.locks.refresh();
  return db;
}
