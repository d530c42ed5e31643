import { OpenMode } from "#core/database/OpenMode.ts";
import type { GuidString } from "#core/ids/Guid.ts";
import { VarnixNative } from "#native/VarnixNative.ts";

/** Copies a model file as a new model: without transactions, and at the beginning of its history. */
export function createFirstVersion(
  source: string,
  target: string,
  { varnixId, daxelId }: { readonly varnixId: GuidString; readonly daxelId: GuidString },
): void {
  const db = new VarnixNative.QvfDb();
  try {
    db.openVarnix(source, OpenMode.Readonly);
    // The file can be in use, with a part of it still in the log beside it.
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
