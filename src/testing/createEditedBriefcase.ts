import { BriefcaseDb } from "#backend/db/BriefcaseDb.ts";
import { StandaloneDb } from "#backend/db/StandaloneDb.ts";
import { withEditTxn } from "#backend/db/txn/withEditTxn.ts";
import { registerCoreClasses } from "#backend/elements/registerCoreClasses.ts";
import { createSampleModel } from "#backend/sample/createSampleModel.ts";
import type { Id64String } from "#core/ids/Id64.ts";

registerCoreClasses();

/** Makes a briefcase of the sample building in which somebody has called the building "Edited", which can be undone. */
export function createEditedBriefcase(path: string): Id64String {
  createSampleModel(path);
  const standalone = StandaloneDb.openFile(path);
  standalone.nativeDb.resetBriefcaseId(2);
  standalone.saveChanges();
  standalone.close();
  const db = BriefcaseDb.open(path);
  const id = BriefcaseDb.rootSubjectId;
  withEditTxn(db, (txn) => txn.updateElement({ id, userLabel: "Edited" }));
  db.close();
  return id;
}
