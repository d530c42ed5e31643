import { withEditTxn } from "#backend/db/txn/withEditTxn.ts";
import { registerCoreClasses } from "#backend/elements/registerCoreClasses.ts";
import { createSampleModel } from "#backend/sample/createSampleModel.ts";
import { StandaloneDb } from "#backend/sync/StandaloneDb.ts";

registerCoreClasses();

/** Makes the sample building, and deletes its saved views. The file still names one of them as the default view. */
export function createModelWithoutViews(path: string): void {
  createSampleModel(path);
  const db = StandaloneDb.openFile(path);
  withEditTxn(db, (txn) => {
    for (const from of ["FundoCore.ViewAttachment", "FundoCore.ViewDefinition"])
      txn.deleteElement(db.queryEntityIds({ from }));
  });
  db.close();
}
