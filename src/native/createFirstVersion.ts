import { OpenMode } from "#core/database/OpenMode.ts";
import { QvfDb } from "./QvfDb.ts";
import type { FirstVersionProps } from "./txn/changeThreads.ts";

/** Copies a model file as a new model: without transactions, and at the beginning of its history. */
export function createFirstVersion(target: string, { source, varnixId, daxelId }: FirstVersionProps): void {
  const db = new QvfDb();
  try {
    db.openVarnix(source, OpenMode.Readonly);
    // A part of the file can still be in the log beside it.
    db.connection.execute(`VACUUM INTO '${target.replaceAll("'", "''")}'`);
    db.closeFile();
    db.openVarnix(target, OpenMode.ReadWrite);
    db.txns.deleteAllTxns();
    db.resetBriefcaseId(0);
    db.ids.varnixId = varnixId;
    db.ids.daxelId = daxelId;
    db.ids.changeset = { id: "", index: 0 };
    db.deleteLocalValue("createdChangesets");
  } finally {
    db.closeFile();
  }
}
