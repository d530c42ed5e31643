/*
 * Creates a new model and inserts one subject per label directly below the root subject, all in a
 * single transaction.
 */
import { withEditTxn } from "#backend/db/txn/withEditTxn.ts";
import { registerCoreClasses } from "#backend/elements/registerCoreClasses.ts";
import { StandaloneDb } from "#backend/sync/StandaloneDb.ts";
import { Code } from "#common/element/Code.ts";
import { Varnix } from "#common/element/Varnix.ts";
import type { Id64String } from "#core/ids/Id64.ts";

/** Makes a model with a subject for each label. Returns their ids. */
export function createSubjects(path: string, labels: readonly string[]): Id64String[] {
  registerCoreClasses();
  const db = StandaloneDb.createEmpty(path, { rootSubject: { name: "Subjects" } });
  const parent = { id: Varnix.rootSubjectId, relClassName: "FundoCore:SubjectOwnsSubjects" };
  const props = { classFullName: "FundoCore:Subject", model: Varnix.repositoryModelId, parent };
  // The ids are in the order of the labels. The label is kept apart from the code, which stays
  // empty, so labels may repeat. An empty list gives a model with just its root subject.
  const ids = withEditTxn(db, (txn) =>
    labels.map((userLabel) => txn.insertElement({ ...props, code: Code.createEmpty(), userLabel })),
  );
  db.close();
  return ids;
}
