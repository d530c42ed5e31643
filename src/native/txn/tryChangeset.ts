import { ChangesetType } from "#common/element/ChangesetProps.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { ChangesetCursor } from "#native/changeset/ChangesetCursor.ts";
import { readChangesetFile } from "#native/changeset/changesetFile.ts";
import { addLaterTables, renewTriggers } from "#native/qvf/coreTables.ts";
import { FileIds } from "#native/qvf/FileIds.ts";
import { InstanceStore } from "#native/qvf/instances/InstanceStore.ts";
import { checkProfile } from "#native/qvf/profile.ts";
import { Changesets } from "./Changesets.ts";
import type { ChangesetTrial } from "./changeThreads.ts";
import { withTxns } from "./withTxns.ts";

/**
 * Throws unless a changeset can be applied to a copy of the model that nobody uses, and the model be opened afterwards. The copy
 * keeps the earlier changesets only.
 */
export function tryChangeset(path: string, { changeset, earlier, isNew }: ChangesetTrial): void {
  withTxns(path, 2000, (file, txns) => {
    const { connection } = file;
    // After a power failure, the copy is made anew.
    connection.execute("PRAGMA synchronous=OFF");
    if (isNew) {
      addLaterTables(connection);
      renewTriggers(connection);
    }
    const changesets = new Changesets(file, txns, new InstanceStore(file));
    changesets.beginMerge();
    const { index = 0 } = new FileIds(connection).changeset;
    for (const each of earlier) if (each.index > index) changesets.applyChangeset(each);
    changesets.endMerge();

    changesets.beginMerge();
    if (changeset.changesType === ChangesetType.Regular) checkRegular(changeset.pathname);
    changesets.applyChangeset(changeset);
    if (changeset.changesType === ChangesetType.Regular) return;
    checkProfile(connection);
    // Reads all of them.
    void file.schemas;
  });
}

/** Whoever applies a regular changeset goes on with the schemas that are known. */
function checkRegular(path: string): void {
  const { tableChanges, changes } = readChangesetFile(path);
  let isRegular = tableChanges.length === 0;
  for (const cursor = new ChangesetCursor(changes); isRegular && cursor.next(); )
    isRegular = !/^ento_/i.test(cursor.table.name);
  if (!isRegular)
    throw new CorvaneError(VarnixStatus.ValidationFailed, `${path} changes schemas, and doesn't say so in its type`);
}
