import { SchemaState } from "#common/element/SchemaState.ts";
import { CorvaneError } from "#core/CorvaneError.ts";
import { DbResult } from "#core/DbResult.ts";
import { VarnixStatus } from "#core/VarnixStatus.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";

/** Marks SQLite files that are model files: "QVF1". */
const applicationId = 0x51564631;

/**
 * The version of the tables that this program writes. Programs with a lower `read` can't open the file; those with
 * a lower `write` only for reading.
 */
const current = { read: 1, write: 0, minor: 0 } as const;

export function writeProfile(connection: SqliteConnection): void {
  connection.execute(`PRAGMA application_id=${applicationId}; PRAGMA user_version=${pack(current)}`);
}

/** Throws for a file that is no model file, and for one that this program can't open as wished. */
export function checkProfile(connection: SqliteConnection, canUpgrade: boolean): void {
  if (Number(connection.readRow("PRAGMA application_id")?.[0]) !== applicationId)
    throw new CorvaneError(DbResult.QO_SQLITE_NOTADB, `${connection.path} is not a model file`);
  const version = Number(connection.readRow("PRAGMA user_version")?.[0]);
  const state = profileState(version, connection.isReadonly);
  if (state === SchemaState.TooNew)
    throw new CorvaneError(
      VarnixStatus.VersionTooNew,
      `${connection.path} was written by a newer program${version >> 16 === current.read ? " and can only be read" : ""}`,
    );
  if (state === SchemaState.UpgradeRequired && !canUpgrade)
    throw new CorvaneError(
      VarnixStatus.VersionTooOld,
      `${connection.path} has to be upgraded before it can be written`,
    );
}

/** What a profile version, as the file keeps it, means for opening the file. */
export function profileState(version: number, forReading: boolean): SchemaState {
  const [read, write, minor] = [version >> 16, (version >> 8) & 0xff, version & 0xff];
  if (read > current.read || (read === current.read && write > current.write && !forReading)) return SchemaState.TooNew;
  if (read < current.read) return SchemaState.TooOld;
  if (write < current.write && !forReading) return SchemaState.UpgradeRequired;
  return write < current.write || minor < current.minor ? SchemaState.UpgradeRecommended : SchemaState.UpToDate;
}

function pack({ read, write, minor }: { read: number; write: number; minor: number }): number {
  return (read << 16) | (write << 8) | minor;
}
