import { flushCompileCache } from "node:module";
import { join } from "node:path";
import { withEditTxn } from "#backend/db/txn/withEditTxn.ts";
import { registerCoreClasses } from "#backend/elements/registerCoreClasses.ts";
import { Subject } from "#backend/elements/Subject.ts";
import { hostState } from "#backend/state/hostState.ts";
import { BriefcaseDb } from "#backend/sync/BriefcaseDb.ts";
import { FolderHub } from "#backend/sync/hub/FolderHub.ts";
import { ConflictingLocksError } from "#common/element/ConflictingLocksError.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { VarnixHubStatus } from "#core/errors/VarnixHubStatus.ts";
import { openBriefcase } from "./openBriefcase.ts";

// Run as a process of its own, with a folder, the id of a model on the hub there, the name of a profile, and an element
// that all processes rename: edits and pushes until it is killed, 20 seconds at most.

const [, , folder, varnixId, profile, element] = process.argv;
const { rootSubjectId } = BriefcaseDb;
// A killed process keeps nothing for the next one by itself.
flushCompileCache();
registerCoreClasses();
hostState.hubAccess = new FolderHub(join(folder, "hub"), profile);
const db = await openBriefcase(folder, varnixId, profile);
const own = { from: "FundoCore.Subject", where: `CodeValue LIKE '${profile} %'` };
for (const end = performance.now() + 20_000; performance.now() < end; ) {
  await db.locks.acquireLocks({ shared: rootSubjectId });
  const name = `${profile} ${db.queryEntityIds(own).size + 1}`;
  withEditTxn(db, (txn) => Subject.insert(txn, rootSubjectId, name));
  try {
    await db.locks.acquireLocks({ exclusive: element });
    withEditTxn(db, (txn) => txn.updateElement({ id: element, userLabel: name }));
  } catch (error) {
    // Another process has the lock, or has pushed a change under it.
    if (!ConflictingLocksError.isError(error) && !VarnixError.isError(error, VarnixHubStatus.PullIsRequired))
      throw error;
  }
  await db.pushChanges({ description: name });
  process.stdout.write(".");
}
