import { ChangesetType } from "#common/element/ChangesetProps.ts";
import { DbOpcode } from "#core/database/DbOpcode.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { ChangesetCursor } from "#native/changeset/ChangesetCursor.ts";
import { type ChangesetContent, readChangesetFile } from "#native/changeset/changesetFile.ts";
import { addLaterTables, renewTriggers } from "#native/qvf/coreTables.ts";
import { FileIds } from "#native/qvf/FileIds.ts";
import { checkFileFormat } from "#native/qvf/fileFormat.ts";
import { InstanceStore } from "#native/qvf/instances/InstanceStore.ts";
import { readModelProps } from "#native/qvf/modelProps.ts";
import { checkSchemaRows } from "#native/schema/checkSchemaRows.ts";
import type { EntoFile } from "#native/schema/EntoFile.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import { Changesets } from "./Changesets.ts";
import type { ChangesetTrial, EarlierHistory } from "./changeThreads.ts";
import { findTouchedElements, type TouchedElements } from "./findTouchedElements.ts";
import type { Txns } from "./Txns.ts";
import { withTxns } from "./withTxns.ts";

/**
 * Throws unless a changeset can be applied to a copy of the model that nobody uses, and the model be opened afterwards. The copy
 * keeps the earlier changesets only. Returns the elements that others must not have locked.
 */
export function tryChangeset(path: string, { changeset, ...history }: ChangesetTrial): TouchedElements {
  return withTxns(path, 2000, (file, txns) => {
    const { connection } = file;
    const changesets = bringForward(file, txns, history);
    changesets.beginMerge();
    const content = readChangesetFile(changeset.pathname);
    const isRegular = changeset.changesType === ChangesetType.Regular;
    if (isRegular) checkRegular(changeset.pathname, content);
    changesets.applyChangeset(changeset);
    if (!isRegular) {
      checkFileFormat(connection);
      checkSchemaRows(connection);
      checkGoneClasses(connection, content);
    }
    // Throws without the root subject: nobody could open the model any more.
    readModelProps(connection);
    return findTouchedElements(file, content.changes);
  });
}

/** Applies the changesets that a copy of the model lacks. */
export function bringForward(file: EntoFile, txns: Txns, { earlier, isNew }: EarlierHistory): Changesets {
  const { connection } = file;
  // After a power failure, the copy is made again.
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
  return changesets;
}

/** After a regular changeset, the known schemas stay in use. */
function checkRegular(path: string, { tableChanges, changes }: ChangesetContent): void {
  let isRegular = tableChanges.length === 0;
  for (const cursor = new ChangesetCursor(changes); isRegular && cursor.next(); )
    isRegular = !/^ento_/i.test(cursor.table.name);
  if (!isRegular)
    throw new CorvaneError(VarnixStatus.ValidationFailed, `${path} changes schemas, and doesn't say so in its type`);
}

/** Elements whose class is gone can't be changed any more, nor deleted. */
function checkGoneClasses(connection: SqliteConnection, { changes }: ChangesetContent): void {
  const gone: number[] = [];
  for (const cursor = new ChangesetCursor(changes); cursor.next(); )
    if (cursor.opcode === DbOpcode.Delete && /^ento_Class$/i.test(cursor.table.name))
      gone.push(Number(cursor.oldValue(0)));
  const sql = `SELECT EntoClassId FROM fundo_Element WHERE EntoClassId IN (SELECT value FROM json_each(?))
    AND EntoClassId NOT IN (SELECT Id FROM ento_Class) LIMIT 1`;
  const row = connection.readRow(sql, JSON.stringify(gone));
  if (row) throw new CorvaneError(VarnixStatus.ValidationFailed, `The class ${row[0]} is gone, and has elements`);
}
