import { ChangeSetStatus } from "#core/errors/ChangeSetStatus.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { readChangesetHeader } from "#native/changeset/changesetFile.ts";
import { quote } from "#native/sqlite/quote.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import { marksColumn } from "./TxnStore.ts";

const stash = quote("stash");

/** Runs an operation while another SQLite file can be reached as "stash". Throws within a transaction: it couldn't be detached. */
export function withStashFile<T>(connection: SqliteConnection, path: string, operation: () => T): T {
  if (connection.isInTransaction)
    throw new CorvaneError(ChangeSetStatus.HasUncommittedChanges, `${connection.path} has unsaved changes`);
  connection.execute(`ATTACH DATABASE '${path.replaceAll("'", "''")}' AS ${stash}`);
  try {
    // Stashes of earlier versions lack the column.
    const hasMarks = connection.readRow(`SELECT 1 FROM pragma_table_info('qvf_Txn','stash') WHERE name='Marks'`);
    const hasTxns = connection.readRow(`SELECT 1 FROM ${stash}.sqlite_schema WHERE name='qvf_Txn'`);
    if (hasTxns && !hasMarks) connection.execute(`ALTER TABLE ${stash}.qvf_Txn ADD COLUMN Marks TEXT`);
    return operation();
  } finally {
    connection.clearStatements();
    connection.execute(`DETACH DATABASE ${stash}`);
  }
}

/** Copies all transactions that aren't reversed into an existing file, with the tables that they are in. */
export function copyTxnsToStash(connection: SqliteConnection, path: string): void {
  withStashFile(connection, path, () =>
    connection.execute(`BEGIN IMMEDIATE;
      CREATE TABLE ${stash}.qvf_Txn AS SELECT * FROM main.qvf_Txn WHERE NOT Reversed;
      CREATE TABLE ${stash}.qvf_TxnPiece AS SELECT * FROM main.qvf_TxnPiece
        WHERE TxnId IN (SELECT Id FROM main.qvf_Txn WHERE NOT Reversed);
      COMMIT`),
  );
}

/** Whether the stash that is attached has transactions which are in none of these changeset files. */
export function hasNewTxns(connection: SqliteConnection, changesetFiles: readonly string[]): boolean {
  const listed = new Set(changesetFiles.flatMap((path) => readChangesetHeader(path).txns ?? []));
  return connection.readRows(`SELECT ${marksColumn} FROM ${stash}.qvf_Txn`).some(
    ([marks]) =>
      !String(marks)
        .split(" ")
        .every((mark) => listed.has(mark)),
  );
}

/** Puts the transactions of the stash that is attached in place of those in the file. */
export function takeTxnsFromStash(connection: SqliteConnection): void {
  connection.write("DELETE FROM main.qvf_Txn");
  connection.write("DELETE FROM main.qvf_TxnPiece");
  connection.write(
    `INSERT INTO main.qvf_Txn(Id,Type,Description,Marks,Time,Ddl,Change)
      SELECT Id,Type,Description,Marks,Time,Ddl,Change FROM ${stash}.qvf_Txn`,
  );
  connection.write(
    `INSERT INTO main.qvf_TxnPiece(TxnId,Piece,Change) SELECT TxnId,Piece,Change FROM ${stash}.qvf_TxnPiece
      WHERE TxnId IN (SELECT Id FROM main.qvf_Txn)`,
  );
}
