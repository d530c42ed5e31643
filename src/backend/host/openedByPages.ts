import { VarnixDb } from "#backend/db/VarnixDb.ts";
import { hostState } from "#backend/state/hostState.ts";
import type { BriefcaseDb } from "#backend/sync/BriefcaseDb.ts";
import { VarnixNotFoundResponse } from "#common/rpc/RpcControlResponse.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";

/** Returns the path of a file that a page names. It can open what the host lets it, not just any file of the user. */
export function resolveFileName(fileName: string): string {
  const path = hostState.snapshotFileNameResolver?.tryResolveFileName(fileName);
  if (path !== undefined) return path;
  throw new VarnixNotFoundResponse(`There is no model "${fileName}" in ${hostState.modelDir}, where pages open models`);
}

/** The open briefcase with a key. Throws for other models. */
export function findBriefcase(key: string): BriefcaseDb {
  const db = VarnixDb.findByKey(key);
  if (!db.isBriefcaseDb()) throw new VarnixError(VarnixStatus.WrongVarnix, `${db.pathName} is no briefcase`);
  return db;
}
