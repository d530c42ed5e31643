import { EntoFile } from "#native/schema/EntoFile.ts";
import { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import { Txns } from "./Txns.ts";

/**
 * Lends a file with its transactions. What isn't saved is dropped. `patience` is for how long writes wait for others, in
 * milliseconds.
 */
export function withTxns<T>(path: string, patience: number, operation: (file: EntoFile, txns: Txns) => T): T {
  const connection = new SqliteConnection(path);
  try {
    connection.execute(`PRAGMA busy_timeout=${patience}`);
    const file = new EntoFile(connection);
    return operation(file, new Txns(file));
  } finally {
    if (connection.isInTransaction) connection.abandon();
    connection.close();
  }
}
