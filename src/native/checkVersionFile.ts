/*
 * Opens a file for reading only and compares its format, ids and contents with the version it
 * should be, from the cheap checks to the one that reads everything. The connection is closed
 * whichever check throws.
 */
import { BriefcaseIdValue } from "#common/element/BriefcaseIdValue.ts";
import { DbResult } from "#core/database/DbResult.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { FileIds } from "./qvf/FileIds.ts";
import { checkFileFormat } from "./qvf/fileFormat.ts";
import { SqliteConnection } from "./sqlite/SqliteConnection.ts";
import type { ModelVersion } from "./txn/changeThreads.ts";

/** Throws unless a file is sound, and the model as it was after a changeset. Reads all of it. */
export function checkVersionFile(path: string, { varnixId, changesetId }: ModelVersion): void {
  const connection = new SqliteConnection(path, { readonly: true });
  try {
    checkFileFormat(connection);
    const ids = new FileIds(connection);
    // Either sign is enough: a briefcase id of its own, or a single row in the table of
    // transactions.
    const isCopy =
      ids.briefcaseId !== BriefcaseIdValue.Unassigned || connection.readRow("SELECT 1 FROM qvf_Txn") !== undefined;
    if (isCopy || ids.varnixId.toLowerCase() !== varnixId.toLowerCase() || ids.changeset.id !== changesetId)
      throw new CorvaneError(
        VarnixStatus.ValidationFailed,
        `${path} is not model ${varnixId} as it was after changeset "${changesetId}"`,
      );
    // The 1 ends the check at the first problem, which then goes into the message. A sound file
    // gives the one row "ok".
    const found = connection.readRow("PRAGMA integrity_check(1)")?.[0];
    if (found !== "ok") throw new CorvaneError(DbResult.QO_SQLITE_CORRUPT, `${path} is damaged: ${found}`);
  } finally {
    connection.close();
  }
}
