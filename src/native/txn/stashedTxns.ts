import { quote } from "#native/sqlite/quote.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";

const stash = quote("stash");

/** Runs an operation while another SQLite file can be reached as "stash". Outside of transactions. */
export function withStashFile<T>(connection: SqliteConnection, path: string, operation: () => T): T {
  connection.execute(`ATTACH DATABASE '${path.replaceAll("'", "''")}' AS ${stash}`);
  try {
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
      CREATE TABLE ${stash}.qvf_GoneTxn AS SELECT * FROM main.qvf_GoneTxn WHERE IntoId IS NOT NULL;
      COMMIT`),
  );
}

/** Puts the transactions of the stash that is attached in the place of those in the file. They are in no changeset. */
export function takeTxnsFromStash(connection: SqliteConnection): void {
  connection.write("DELETE FROM main.qvf_Txn");
  connection.write("DELETE FROM main.qvf_TxnPiece");
  connection.write(
    `INSERT INTO main.qvf_Txn(Id,Type,Description,Time,Ddl,Change)
      SELECT Id,Type,Description,Time,Ddl,Change FROM ${stash}.qvf_Txn`,
  );
  connection.write(
    `INSERT INTO main.qvf_TxnPiece(TxnId,Piece,Change) SELECT TxnId,Piece,Change FROM ${stash}.qvf_TxnPiece
      WHERE TxnId IN (SELECT Id FROM main.qvf_Txn)`,
  );
  connection.write("DELETE FROM main.qvf_GoneTxn WHERE IntoId IS NOT NULL");
  // Stashes of earlier versions lack the table.
  if (connection.readRow(`SELECT 1 FROM ${stash}.sqlite_schema WHERE name='qvf_GoneTxn'`))
    connection.write(`INSERT INTO main.qvf_GoneTxn(Id,Time,IntoId) SELECT Id,Time,IntoId FROM ${stash}.qvf_GoneTxn`);
}
