import type { EditTxn } from "#backend/db/txn/EditTxn.ts";
import { withEditTxn } from "#backend/db/txn/withEditTxn.ts";
import { registerCoreClasses } from "#backend/elements/registerCoreClasses.ts";
import { createSampleModel } from "#backend/sample/createSampleModel.ts";
import { BriefcaseDb } from "#backend/sync/BriefcaseDb.ts";
import { StandaloneDb } from "#backend/sync/StandaloneDb.ts";
import type { Id64String } from "#core/ids/Id64.ts";

registerCoreClasses();

type Edit = (txn: EditTxn) => void;
const nameBuilding: Edit = (txn) => txn.updateElement({ id: BriefcaseDb.rootSubjectId, userLabel: "Edited" });

/**
 * Makes a briefcase of the sample building in which somebody has made changes that can be undone one by one. Unless others
 * are given, the building was called "Edited". Returns the id of the building.
 */
export function createEditedBriefcase(path: string, edits: readonly Edit[] = [nameBuilding]): Id64String {
  createSampleModel(path);
  const standalone = StandaloneDb.openFile(path);
  standalone.nativeDb.resetBriefcaseId(2);
  standalone.saveChanges();
  standalone.close();
  const db = BriefcaseDb.open(path);
  for (const edit of edits) withEditTxn(db, edit);
  db.close();
  return BriefcaseDb.rootSubjectId;
}
